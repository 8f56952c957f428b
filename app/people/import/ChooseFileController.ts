/*
 * Takes an uploaded spreadsheet, reads it and stores it as a new import, then moves on to step 2
 * with the new id. When an earlier import is given, its definitions are taken over into the new
 * table before that is stored. A file that can't be read is refused with its own message, and
 * later failures are reported together in `store`.
 */
import type { SheetReadFailure } from '@/document/spreadsheet/sheet'
import { XlsxService } from '@/document/spreadsheet/XlsxService'
import { t, type PopupUnder } from '@/shell/languages/texts'
import type { Id } from '@/shell/records'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { reportFailure } from '@/ui/modal/reportFailure'
import { withSpinner } from '@/ui/modal/withSpinner'
import { UserDataService } from '@/user/data/UserDataService'
import { UserImportService } from './UserImportService'
import { importMoves } from './importMoves'

/** Says what is wrong with a file. Nothing of it is logged: it is full of people's data. */
function refuse({ fileIsPasswordProtectedError, fileIsEmptyError, brokenLine }: Partial<SheetReadFailure>) {
  // A broken line goes before the other reasons: its details fill in the title, and its `fault`
  // picks the body text.
  if (brokenLine) {
    const title = t('users.popup.title.error_import_file_line', { ...brokenLine })
    return void NotificationFactory.error(t(`users.popup.body.error_import_file_line_${brokenLine.fault}`), title)
  }
  // Password protection wins over emptiness, and a failure with neither flag gets the general
  // reading error.
  const reason: PopupUnder<'users.popup'> = fileIsPasswordProtectedError
    ? 'error_import_file_is_password_protected'
    : fileIsEmptyError
      ? 'error_import_file_is_empty'
      : 'error_reading_import_file'
  return void NotificationFactory.error(t(`users.popup.body.${reason}`), t(`users.popup.title.${reason}`))
}

async function read(file: File) {
  try {
    const sheet = await XlsxService.readFile(file)
    // A sheet without rows is refused like an unreadable one. Either way the caller gets undefined
    // and the user has already been told.
    if (sheet.data.length) return sheet
    refuse({ fileIsEmptyError: true })
  } catch (failure) {
    refuse(failure as SheetReadFailure)
  }
  return undefined
}

/** Turns a file into a stored import, which the next step opens. */
export function useChooseFileController(earlierImport: () => Id | undefined) {
  // A plain variable is enough, as it only guards against a second upload and no view reads it.
  let isBusy = false

  async function store(file: File) {
    const sheet = await read(file)
    if (!sheet) return
    try {
      // The id is asked for at upload time, not when the controller is set up.
      const earlierId = earlierImport()
      const earlier = earlierId ? await UserDataService.loadUserImport(earlierId) : undefined
      const table = UserImportService.transformExcelCsvData(sheet, file.name)
      // Has to come before the import is created, because `table.cols` and `table.data` are sent
      // right after.
      if (earlier) UserImportService.takeOverDefinitions(table, earlier.definitions)
      const { id } = await UserImportService.createImportMetaData(table.cols, table.data, table.filename)
      await importMoves.toStep(2, id)
    } catch (error) {
      reportFailure(error, 'UserImportService: Error creating import meta data', { tell: true })
    }
  }

  async function browserUpload([file]: File[]) {
    // Only the first file counts. An empty choice, or one made while another file is being stored,
    // is ignored.
    if (!file || isBusy) return
    isBusy = true
    try {
      await withSpinner(() => store(file))
    } finally {
      // Runs after a refusal or an error too; otherwise no further file could be chosen.
      isBusy = false
    }
  }

  return { browserUpload }
}
