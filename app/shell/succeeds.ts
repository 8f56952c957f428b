/** Whether something works, for callers whose user has been told of a failure, or needn't be. */
export const succeeds = (work: Promise<unknown>) =>
  work.then(
    () => true,
    () => false,
  )
