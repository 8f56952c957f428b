/** Reminders in order and without the empty row that `Reminder` reports at their end: an unchanged list stays the same. */
export const chosenReminders = (reminders: { hours: number }[] = []) =>
  reminders.filter(({ hours }) => hours >= 0).toSorted((a, b) => b.hours - a.hours)
