import { untilUserIsFree } from '#containers/shared-ui/unfinished/userBusy';
import { formatMoney } from '#core/amounts';
import { EventBus } from '#core/eventBus';
import { pause } from '#core/motion/motion';

/** Then the history of notifications keeps it. */
const shownMs = 30_000;

const places = () => EventBus.get('BrokerageCapital:AtOpening') ?? [];

/** What the opening balance may lack of a place. */
export const heldAtOpening = (place = '') => places().find((each) => each.place === place)?.amount ?? 0;

/** Only the last one asks: two questions at once would take each other's place. */
let looks = 0;

/**
 * What is linked later leaves the main account, and only the user knows whether their opening balance had it. Each place is asked about once;
 * savings again if they have come anew, as with a second account there.
 */
export async function askAboutOpening(): Promise<void> {
  const look = (looks += 1);
  // The newest first: of the others the notifications mostly know already.
  for (const { place, amount, reserveId } of places().toReversed()) {
    await untilUserIsFree();
    if (look !== looks) return;
    // A bank forgets what was put there months ago: then the sum is too high, and only the user can tell.
    const held = reserveId ? `what you had saved at ${place}` : `your cash at ${place} and what your shares had cost, without profit,`;
    const message = `It should hold ${held} when you set up Lumeto. If it doesn’t, your main account is wrong now.`;
    askWhetherMissing(amount, message, `opening-balance:${place}${reserveId ? `:${reserveId}` : ''}`);
    // The next one would take its place.
    await pause(shownMs);
  }
}

/** The key names what is linked: only with it the form fills in the sum. */
export function askWhetherMissing(amount: number, message: string, sourceKey = ''): void {
  EventBus.emit('Notification:Show', {
    tone: 'info',
    eyebrow: 'Main account',
    title: `Is ${formatMoney(amount)} missing from your opening balance?`,
    message,
    action: { event: 'Transaction:EditOpening', label: sourceKey ? 'Add It' : 'Opening Balance' },
    sourceKey,
    duration: shownMs,
  });
}
