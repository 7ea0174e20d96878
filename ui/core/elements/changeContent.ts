import type { CustomSelect } from './inputTools';

/** What each element was written from. Whatever else it has by now was done since, and stays. */
const sources = new WeakMap<Node, Element>();

/** An element stays while it is of one kind, states apart, and for one thing: its id tells that, or the first of its data. */
function keyOf(node: Node): string {
  if (!(node instanceof Element)) return node.nodeName;
  const kind = [...node.classList].filter((name) => !/^is[-A-Z]/.test(name));
  const data = node.getAttributeNames().filter((name) => /^data-(?!tooltip)/.test(name));
  // Whoever presses a button that has the focus means all that it said.
  const said = node.localName === 'button' ? data : data.slice(0, 1);
  return [node.localName, ...kind, node.id || said.map((name) => node.getAttribute(name))].join(' ');
}

/** Makes an element hold what this markup says, and touches only what differs from what it said before. */
export function changeContent(host: Element, markup: ParentNode): void {
  const shown = new Map<string, Node[]>();
  for (const node of host.childNodes) {
    const key = keyOf(sources.get(node) ?? node);
    if (sources.has(node) || node instanceof Text) shown.set(key, [...(shown.get(key) ?? []), node]);
  }
  const nodes = [...markup.childNodes].map((source) => {
    const node = shown.get(keyOf(source))?.shift() ?? create(source);
    if (source instanceof Element) changeElement(node as Element, source);
    else if (node.nodeValue !== source.nodeValue) node.nodeValue = source.nodeValue;
    return node;
  });
  const kept = new Set(nodes);
  for (const node of [...host.childNodes]) if (!kept.has(node)) node.remove();
  let next = host.firstChild;
  for (const node of nodes) {
    if (node === next) next = next.nextSibling;
    // What only moves keeps its focus and its motion.
    else if (node.parentNode && 'moveBefore' in host) host.moveBefore(node, next);
    else host.insertBefore(node, next);
  }
}

function changeElement(element: Element, source: Element): void {
  const before = sources.get(element)!;
  if (before.isEqualNode(source)) return;
  sources.set(element, source);
  for (const name of new Set([...before.getAttributeNames(), ...source.getAttributeNames()])) {
    const value = source.getAttribute(name);
    if (value === before.getAttribute(name)) continue;
    if (name === 'class') {
      element.classList.remove(...before.classList);
      element.classList.add(...source.classList);
    } else if (value === null) element.removeAttribute(name);
    else element.setAttribute(name, value);
    if (name === 'checked') (element as HTMLInputElement).checked = value !== null;
  }
  if (before.innerHTML === source.innerHTML) return;
  changeContent(element, source);
  // A select reads its options but once.
  if ('parseOptions' in element) (element as CustomSelect).parseOptions();
}

function create(source: Node): Node {
  const node = source.cloneNode(true);
  note(node, source);
  return node;
}

function note(node: Node, source: Node): void {
  if (source instanceof Element) sources.set(node, source);
  source.childNodes.forEach((child, place) => note(node.childNodes[place], child));
}
