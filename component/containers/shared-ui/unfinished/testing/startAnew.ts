import { HalfTyped } from '../halfTyped';

/** What a new start of the page does to the forms that stand open. */
export async function startAnew(signIn: () => unknown = () => {}): Promise<void> {
  HalfTyped.goOn();
  localStorage.setItem('userId', localStorage.getItem('userId') ?? '7');
  HalfTyped.write();
  HalfTyped.interrupt();
  await signIn();
  HalfTyped.begin();
  HalfTyped.goOn();
}
