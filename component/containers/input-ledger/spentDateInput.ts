import { followToday, readDate, setToday } from '#containers/shared-ui/date/dateOfToday';

const id = 'spentDateInput';

/** The date of an entry. A form that is opened begins with today, and what is typed in it keeps the date that it shows. */
export const SpentDateInput = {
  id,
  begin: () => setToday(id),
  followToday: (typedFields: readonly string[]) => followToday(id, typedFields),
  getValue: () => readDate(id),
};
