import { expect, test } from 'vitest';
import { mergeChange, mergeGroups } from '#domain/merge';

test.each([
  ['what was not touched stays as others made it', { a: 1, b: 1 }, { a: 1, b: 2 }, { a: 5, b: 1 }, { a: 5, b: 2 }],
  ['what both changed is as it was sent', { a: 1 }, { a: 2 }, { a: 3 }, { a: 2 }],
  ['removals and additions of both sides count', { a: 1, b: 1 }, { b: 1, c: 1 }, { a: 1, d: 1 }, { c: 1, d: 1 }],
  ['an entry removed elsewhere comes back only if it was changed here', { a: 1, b: 1 }, { a: 2, b: 1 }, {}, { a: 2 }],
  ['names added on both sides keep their neighbours', ['x', 'y'], ['new', 'x', 'y'], ['x', 'other', 'y'], ['new', 'x', 'other', 'y']],
  ['an order changed elsewhere stays', ['x', 'y', 'z'], ['x', 'y', 'z', 'new'], ['z', 'x', 'y'], ['z', 'new', 'x', 'y']],
  ['an order changed here counts', ['x', 'y', 'z'], ['z', 'y', 'x'], ['x', 'y', 'z', 'new'], ['z', 'new', 'y', 'x']],
  ['names from the prototype are names like any other', {}, { constructor: 1 }, { toString: 2 }, { constructor: 1, toString: 2 }],
])('%s', (_, known, sent, present, merged) => {
  expect(mergeChange(known, sent, present)).toEqual(merged);
});

test('a name moved on both sides is in one list only, where it was sent', () => {
  const known = { fixed: ['Rent'], flexible: ['Fun', 'Pets'], irregular: [] };
  const sent = { fixed: ['Rent'], flexible: ['Pets'], irregular: ['Fun'] };
  const present = { fixed: ['Rent', 'Fun', 'Pets'], flexible: [], irregular: [] };
  expect(mergeGroups(known, sent, present)).toEqual({ fixed: ['Rent', 'Pets'], flexible: [], irregular: ['Fun'] });
});

test('a name moved here and deleted elsewhere stays deleted', () => {
  const known = { debit: ['Monzo', 'Joint'], credit: [] };
  const sent = { debit: ['Joint'], credit: ['Monzo', 'New'] };
  expect(mergeGroups(known, sent, { debit: ['Joint'], credit: [] })).toEqual({ debit: ['Joint'], credit: ['New'] });
});

interface Shelf {
  order: string[];
  things: Record<string, { size: number }>;
}

test('whatever several devices change of their own, however old their lists are, is all there afterwards', () => {
  let seed = 7;
  const below = (limit: number) => {
    seed = (seed * 48_271) % 2_147_483_647;
    return seed % limit;
  };
  for (let round = 0; round < 50; round += 1) {
    let present: Shelf = { order: [], things: {} };
    const devices = ['a', 'b', 'c'].map((owner) => ({ owner, known: present, shown: present }));
    for (let step = 0; step < 40; step += 1) {
      const device = devices[below(3)];
      if (below(4) === 0) {
        device.known = device.shown = present;
        continue;
      }
      const name = device.owner + below(5);
      const sent = structuredClone(device.shown);
      if (Object.hasOwn(sent.things, name) && below(2) === 0) {
        delete sent.things[name];
        sent.order = sent.order.filter((other) => other !== name);
      } else {
        if (!sent.order.includes(name)) sent.order.splice(below(sent.order.length + 1), 0, name);
        sent.things[name] = { size: below(100) };
      }
      present = mergeChange(device.known, sent, present);
      device.known = device.shown = sent;
      for (const { owner, shown } of devices) {
        const isOwn = (name: string) => name.startsWith(owner);
        expect(present.order.filter(isOwn).sort()).toEqual(shown.order.filter(isOwn).sort());
        expect(Object.entries(present.things).filter(([name]) => isOwn(name))).toEqual(
          expect.arrayContaining(Object.entries(shown.things).filter(([name]) => isOwn(name))),
        );
      }
      expect(Object.keys(present.things).sort()).toEqual([...present.order].sort());
    }
  }
});
