import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { UserDataService } from '@/user/data/UserDataService'
import { explainFailure } from './explainFailure'
import { showError } from './codeProblems'

/** The id with which the new password is set; nothing when the code is wrong, which the user has then been told. */
export async function checkResetCode(code: string, source: string): Promise<string | undefined> {
  try {
    return await UserDataService.checkNewPasswordCode(code)
  } catch (error) {
    if (ServerErrorService.conflict(error) || ServerErrorService.notFound(error)) showError('registration_code_wrong')
    else explainFailure(error, `${source}: Unexpected error confirming code`)
    return undefined
  }
}
