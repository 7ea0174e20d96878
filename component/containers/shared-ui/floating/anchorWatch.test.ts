import { afterEach, beforeEach, expect, test, vi, type Mock } from 'vitest';
import { AnchorWatch } from './anchorWatch';

let stage: HTMLElement;
let tops: number[];
let lost: Mock<() => void>;
let watch: AnchorWatch;

beforeEach(() => {
  stage = document.createElement('main');
  stage.style.cssText = 'position: fixed; inset: 0; overflow: auto';
  stage.innerHTML = '<div></div><p style="margin: 0; width: 100px; height: 20px"></p><div style="height: 3000px"></div>';
  document.body.append(stage);
  tops = [];
  lost = vi.fn();
  watch = new AnchorWatch({ anchors: [stage.querySelector('p')!], onMove: ({ top }) => tops.push(top), onLost: lost });
});
afterEach(() => {
  watch.stop();
  stage.remove();
});

/** Until two frames pass without another one being asked for. */
async function rest(): Promise<void> {
  const ask = window.requestAnimationFrame.bind(window);
  const frames = vi.spyOn(window, 'requestAnimationFrame');
  await vi.waitFor(async () => {
    frames.mockClear();
    await new Promise((resolve) => ask(() => ask(resolve)));
    expect(frames).not.toHaveBeenCalled();
  });
  frames.mockRestore();
}

test('follows an element wherever the page takes it, and asks for no frames while it rests', async () => {
  watch.start();
  expect(tops).toEqual([0]);
  await rest();
  const above = stage.querySelector<HTMLElement>('div')!;
  above.style.height = '3px';
  await vi.waitFor(() => expect(tops.at(-1)).toBe(3));
  await rest();
  above.animate([{ height: '0' }, { height: '90px' }], { duration: 100, fill: 'forwards' });
  await vi.waitFor(() => expect(tops.at(-1)).toBe(90));
  await rest();
  stage.scrollTop = 40;
  await vi.waitFor(() => expect(tops.at(-1)).toBe(50));
  expect(lost).not.toHaveBeenCalled();
});

test.each([
  ['hidden', () => (stage.hidden = true)],
  ['removed', () => stage.querySelector('p')!.remove()],
])('tells when the element is %s', async (_how, lose) => {
  watch.start();
  await rest();
  lose();
  await vi.waitFor(() => expect(lost).toHaveBeenCalledOnce());
});
