/**
 * For the page it is noon when a file of tests begins, on the day that it is:
 * tests name today's date and compare it later, and no midnight may lie between.
 */
const RealDate = Date;
const shift = new RealDate().setHours(12, 0, 0, 0) - RealDate.now();

class ShiftedDate extends RealDate {
  static override now(): number {
    return RealDate.now() + shift;
  }

  constructor(...values: ConstructorParameters<typeof Date> | []) {
    super(...((values.length > 0 ? values : [ShiftedDate.now()]) as ConstructorParameters<typeof Date>));
  }
}

globalThis.Date = ShiftedDate as DateConstructor;
