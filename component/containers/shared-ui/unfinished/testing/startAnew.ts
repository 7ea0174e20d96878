import { HalfTyped } from '../halfTyped';

/** What a new start of the page does to the forms that stand open. */
export function startAnew(signIn = () => {}): void {
  HalfTyped.write();
  HalfTyped.interrupt();
  signIn();
  HalfTyped.begin();
  HalfTyped.goOn();
}
