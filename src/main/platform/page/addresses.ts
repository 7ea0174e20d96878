import { isEditable } from './contextMenu.ts';

interface CheckedDocument {
  /** Missing in a browser that doesn't know it yet. */
  spellCheckCustomDictionary?: { addWords(words: string[]): void };
}

/** The browser takes a name before an "@" for a word, and would underline it. */
export function excuseAddresses(): void {
  const excuse = (event: Event): void => {
    const [target] = event.composedPath();
    if (!isEditable(event) || !(target as HTMLElement).spellcheck) return;
    const names = namesInAddresses((target as HTMLTextAreaElement).value ?? (target as HTMLElement).textContent);
    if (names.length > 0) (document as CheckedDocument).spellCheckCustomDictionary?.addWords(names);
  };
  for (const name of ['focusin', 'input']) addEventListener(name, excuse, { capture: true });
}

function namesInAddresses(text: string): string[] {
  const addresses = text.includes('@') ? text.split(/\s/).filter((part) => part.includes('@')) : [];
  return addresses.flatMap((address) => address.slice(0, address.lastIndexOf('@')).match(/[\p{L}\p{M}'’]+/gu) ?? []);
}
