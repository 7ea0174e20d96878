import createDOMPurify from 'dompurify';

type Sanitiser = (markup: string) => DocumentFragment;

const forbidden = ['script', 'iframe', 'object', 'embed', 'link', 'meta', 'base'];
const isScriptAddress = (value: string) => value.includes(':') && /^javascript:/i.test(value.replace(/[\p{Cc}\s]/gu, ''));

/** Of scripts in addresses, the browser only takes out those that a click could run. */
function removeScriptAddresses(content: DocumentFragment): void {
  for (const el of content.querySelectorAll('[*|href], [src], [srcset], [poster], [action], [formaction]')) {
    for (const { name, value } of Array.from(el.attributes))
      if (isScriptAddress(value) && !name.startsWith('data-')) el.removeAttribute(name);
  }
}

/** The browser's own sanitiser, quick enough for every row that scrolls into view. Null where there is none yet. */
export function createNativeSanitiser(): Sanitiser | null {
  const { Sanitizer } = globalThis as { Sanitizer?: new (config: object) => object };
  if (!Sanitizer || !('setHTML' in Element.prototype)) return null;
  // These can write an address after it was looked at.
  const animations = ['set', 'animate'].map((name) => ({ name, namespace: 'http://www.w3.org/2000/svg' }));
  const sanitizer = new Sanitizer({ removeElements: [...forbidden, ...animations], removeAttributes: ['srcdoc'], comments: false });
  return (markup) => {
    const template = document.createElement('template') as HTMLTemplateElement & { setHTML(markup: string, options: object): void };
    template.setHTML(markup, { sanitizer });
    removeScriptAddresses(template.content);
    return template.content;
  };
}

/** Does the same, some ten times slower. */
export function createPurifier(): Sanitiser {
  const purifier = createDOMPurify(window);
  // Our templates use the whole of HTML, so all attributes may stay but those that run script. Ids and names are
  // read by other modules and must not be rewritten.
  purifier.setConfig({
    RETURN_DOM_FRAGMENT: true,
    FORBID_TAGS: forbidden,
    ADD_FORBID_CONTENTS: ['object'],
    ADD_ATTR: (name: string) => !name.startsWith('on') && name !== 'srcdoc',
    ALLOWED_URI_REGEXP: /^(?!(?:java|vb)script:)/i,
    CUSTOM_ELEMENT_HANDLING: { tagNameCheck: /-/, attributeNameCheck: null, allowCustomizedBuiltInElements: false },
    SANITIZE_DOM: false,
    // Guards a second parse of the result, and would drop a title such as "Current --> savings".
    SAFE_FOR_XML: false,
  });
  // Others look elements up by these values, so not even the blanks around them may go.
  purifier.addHook('uponSanitizeAttribute', (_element, attribute) => {
    if (attribute.attrName.startsWith('data-')) attribute.forceKeepAttr = true;
  });
  return (markup) => {
    // Outside a table, only here does the parser keep a table's parts.
    const template = document.createElement('template');
    template.innerHTML = markup;
    return purifier.sanitize(template.content, { RETURN_DOM_FRAGMENT: true }) ?? document.createDocumentFragment();
  };
}

/** Parses markup without running or loading anything in it, and removes whatever could run script. */
export const sanitiseFragment: Sanitiser = createNativeSanitiser() ?? createPurifier();

export function sanitiseHtml(markup: string | null | undefined): string {
  const template = document.createElement('template');
  template.content.append(sanitiseFragment(markup ?? ''));
  return template.innerHTML;
}
