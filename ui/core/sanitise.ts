import createDOMPurify from 'dompurify';

const purifier = createDOMPurify(window);

/**
 * Our templates use the whole of HTML, so all attributes may stay but those that run script. Ids and names are
 * read by other modules and must not be rewritten.
 */
purifier.setConfig({
  RETURN_DOM_FRAGMENT: true,
  // A leading template or style would go to the parser's head, and be lost.
  FORCE_BODY: true,
  FORBID_TAGS: ['script', 'iframe', 'object', 'embed', 'link', 'meta', 'base'],
  ADD_FORBID_CONTENTS: ['object'],
  ADD_ATTR: (name: string) => !name.startsWith('on') && name !== 'srcdoc',
  ALLOWED_URI_REGEXP: /^(?!(?:java|vb)script:)/i,
  CUSTOM_ELEMENT_HANDLING: { tagNameCheck: /-/, attributeNameCheck: null, allowCustomizedBuiltInElements: false },
  SANITIZE_DOM: false,
  // Guards a second parse of the result, which never happens, and would drop a title such as "Current --> savings".
  SAFE_FOR_XML: false,
});

// Others look elements up by these values, so not even the blanks around them may go.
purifier.addHook('uponSanitizeAttribute', (_element, attribute) => {
  if (attribute.attrName.startsWith('data-')) attribute.forceKeepAttr = true;
});

const tableParts = /^\s*<(?:tr|td|th|tbody|thead|tfoot|caption|colgroup|col)\b/i;

/** Outside a table the parser drops such elements; in a template it keeps them. */
function parseTableParts(markup: string): DocumentFragment {
  const template = document.createElement('template');
  template.innerHTML = markup;
  return template.content;
}

/** Parses markup without running or loading anything in it, and removes whatever could run script. */
export function sanitiseFragment(markup: string): DocumentFragment {
  const plain = document.createDocumentFragment();
  if (!/[<&]/.test(markup)) {
    if (markup) plain.append(markup);
    return plain;
  }
  const source = tableParts.test(markup) ? parseTableParts(markup) : markup;
  return purifier.sanitize(source, { RETURN_DOM_FRAGMENT: true }) ?? plain;
}

export function sanitiseHtml(markup: string | null | undefined): string {
  const template = document.createElement('template');
  template.content.append(sanitiseFragment(markup ?? ''));
  return template.innerHTML;
}
