import { groupBy } from '#domain/groupBy';
import type { CustomSelect } from './inputTools';

/** What each element was written from. Whatever else it has by now was done since, and stays. */
const sources = new WeakMap<Node, Element>();

/** An element stays while it is of one kind, states apart, and for one thing: its id tells that, or the first of its data. */
function keyOf(node: Node): string {
  if (!(node instanceof Element)) return node.nodeName;
  const kind = (node.getAttribute('class') ?? '').replace(/(^| )is[-A-Z]\S*/g, '');
  let key = `${node.localName} ${kind} ${node.id}`;
  if (node.id) return key;
  for (const name of node.getAttributeNames()) {
    if (!name.startsWith('data-') || name.startsWith('data-tooltip')) continue;
    key += ` ${name}=${node.getAttribute(name)}`;
    // Whoever presses a button that has the focus means all that it said.
    if (node.localName !== 'button') break;
  }
  return key;
}

const keyOfShown = (node: Node): string => keyOf(sources.get(node) ?? node);

function isFor(node: Node, source: Node): boolean {
  return (sources.get(node) ?? node).isEqualNode(source) || keyOfShown(node) === keyOf(source);
}

/** Makes an element hold what this markup says, and touches only what differs from what it said before. */
export function changeContent(host: Element, markup: ParentNode): void {
  const shown = [...host.childNodes].filter((node) => sources.has(node) || node instanceof Text);
  const wanted = [...markup.childNodes];
  // Mostly all of it stands where it stood.
  let same = 0;
  while (same < wanted.length && same < shown.length && isFor(shown[same], wanted[same])) same += 1;
  const others = groupBy(shown.slice(same), keyOfShown);
  const nodes = wanted.map((source, place) => {
    const node = place < same ? shown[place] : (others.get(keyOf(source))?.shift() ?? create(source));
    if (source instanceof Element) changeElement(node as Element, source);
    else if (node.nodeValue !== source.nodeValue) node.nodeValue = source.nodeValue;
    return node;
  });
  if (same === wanted.length && same === host.childNodes.length) return;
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
  if (before.isEqualNode(source)) return changePlaces(before, source);
  sources.set(element, source);
  for (const name of new Set([...before.getAttributeNames(), ...source.getAttributeNames()]))
    if (source.getAttribute(name) !== before.getAttribute(name)) changeAttribute(element, name, before, source);
  if (before.innerHTML === source.innerHTML) {
    for (const [place, child] of [...before.children].entries()) changePlaces(child, source.children[place]);
    return;
  }
  changeContent(element, source);
  // A select reads its options but once.
  if ('parseOptions' in element) (element as CustomSelect).parseOptions();
}

/** What stays as it was goes on in the newest markup: in its own it would keep all of that in memory. */
function changePlaces(before: Element, source: Element): void {
  const { parentNode, nextSibling } = before;
  source.replaceWith(before);
  parentNode!.insertBefore(source, nextSibling);
}

/** Others add classes and styles of their own. */
function changeAttribute(element: Element, name: string, before: Element, source: Element): void {
  const value = source.getAttribute(name);
  if (name === 'class') {
    for (const each of before.classList) if (!source.classList.contains(each)) element.classList.remove(each);
    for (const each of source.classList) if (!before.classList.contains(each)) element.classList.add(each);
  } else if (name === 'style') {
    const [old, now] = [before, source].map((each) => (each as HTMLElement).style);
    for (const each of [...old, ...now]) (element as HTMLElement).style.setProperty(each, now.getPropertyValue(each));
  } else if (value === null) element.removeAttribute(name);
  else element.setAttribute(name, value);
  if (name === 'checked') (element as HTMLInputElement).checked = value !== null;
}

function create(source: Node): Node {
  const node = source.cloneNode(true);
  if (!(source instanceof Element)) return node;
  sources.set(node, source);
  const inner = (node as Element).getElementsByTagName('*');
  for (const [place, element] of [...source.getElementsByTagName('*')].entries()) sources.set(inner[place], element);
  return node;
}
