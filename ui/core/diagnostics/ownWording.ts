/** Texts that the code prints or throws: plain ones, and templates with holes for values. */
const wording = /(?:console\.(?:log|info|warn|error|debug)|Error)\(\s*("(?:[^"\\\n]|\\.)*"|'(?:[^'\\\n]|\\.)*'|`(?:[^`\\]|\\.)*`)/g;
const hole = /\$\{[^{}]*\}/;
const place = /([\w.-]+\.(?:js|ts)):(\d+):(\d+)/;

const sensitive = /pass|secret|token|authorization|cookie|trust|hwid|api[-_]?(?:key|secret)|email/i;

const builtInErrors = ['AbortError', 'InvalidStateError', 'NetworkError', 'NotAllowedError', 'QuotaExceededError', 'TimeoutError'];

function ownScripts(): string[] {
  const tags = [...document.querySelectorAll<HTMLScriptElement | HTMLLinkElement>('script[src], link[rel="modulepreload"]')];
  const addresses = [
    ...tags.map((tag) => ('src' in tag ? tag.src : tag.href)),
    ...performance.getEntriesByType('resource').map(({ name }) => name),
  ];
  const isScript = (address: string) => address.startsWith(window.location.origin) && /\.(?:js|ts)(?:\?|$)/.test(address);
  return [...new Set(addresses.filter(isScript))];
}

function decode(literal: string): string {
  return literal.slice(1, -1).replace(/\\(?:u([\da-f]{4})|(.))/gi, (_match, code: string | undefined, character: string) => {
    if (code) return String.fromCharCode(Number.parseInt(code, 16));
    return character === 'n' ? '\n' : character;
  });
}

/**
 * What stands in the page's own scripts tells nothing of its user. Everything that leaves the page for a report is
 * measured by that: a sentence of ours is passed on with "…" where it names something, anything else is not.
 */
export class OwnWording {
  readonly #phrases = new Set<string>();
  /** The fixed parts of each template. */
  readonly #templates: string[][] = [];

  constructor(private readonly scripts: ReadonlyMap<string, string>) {
    for (const source of scripts.values())
      for (const [, literal] of source.matchAll(wording)) {
        const parts = literal.startsWith('`') ? literal.split(hole) : [literal];
        if (parts.length === 1) this.#phrases.add(decode(literal));
        else this.#templates.push(decode(literal).split(hole));
      }
  }

  static async read(): Promise<OwnWording> {
    const read = async (address: string) => [new URL(address).pathname.split('/').at(-1)!, await (await fetch(address)).text()] as const;
    const scripts = await Promise.allSettled(ownScripts().map(read));
    return new OwnWording(new Map(scripts.flatMap((script) => (script.status === 'fulfilled' ? [script.value] : []))));
  }

  /** Empty when these are not our words. */
  phrase(text: string): string {
    if (this.#phrases.has(text)) return text;
    const template = this.#templates.find((parts) => fits(text, parts));
    return template?.join('…') ?? '';
  }

  errorName(name: string): string {
    const isBuiltIn = builtInErrors.includes(name) || (/^[A-Z]\w*Error$/.test(name) && name in window);
    return isBuiltIn ? name : 'Error';
  }

  /** Where in the scripts an error came by: "session-4f1.js:12:3045". */
  places(stack: string): string[] {
    return stack.split('\n').flatMap((line) => {
      const [found, file] = place.exec(line) ?? [];
      return found && this.scripts.has(file) ? [found] : [];
    });
  }

  /** The name of something kept on this computer, or what it begins with; empty when it isn't one of ours. */
  storageKey(key: string): string {
    if (sensitive.test(key)) return '';
    const isWritten = (start: string, end: string) =>
      ['"', "'", '`'].some((quote) => [...this.scripts.values()].some((source) => source.includes(quote + start + (end || quote))));
    if (isWritten(key, '')) return key;
    const [, family, separator] = /^([A-Za-z][\w-]*)([.:])/.exec(key) ?? [];
    return family && isWritten(family, separator) ? `${family}${separator}…` : '';
  }
}

function fits(text: string, parts: readonly string[]): boolean {
  const [first, last] = [parts[0], parts.at(-1)!];
  if (parts.join('').trim().length < 8 || !text.startsWith(first) || !text.endsWith(last)) return false;
  let from = first.length;
  for (const part of parts.slice(1, -1)) {
    const at = text.indexOf(part, from);
    if (at < 0) return false;
    from = at + part.length;
  }
  return text.length - last.length >= from;
}
