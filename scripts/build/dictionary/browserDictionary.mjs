import { createHash } from 'node:crypto';

const HEADER_SIZE = 32;
const LONGEST_LIST = 15;

/**
 * A text with one of these signs inside is no misspelling: an address, a reference, "3rd". Hunspell's rule for it puts the
 * text together from single letters and signs, which are therefore words of their own.
 */
const SIGNS = '._0123456789';
const LETTERS = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz';
const SIGN_RULES = ['COMPOUNDMIN 1', 'ONLYINCOMPOUND c', 'COMPOUNDRULE 1', 'COMPOUNDRULE x*yx*'];
const FLAGS = ['x', 'xc', 'xyc'];
const [WORD_OF_ONE, LETTER, SIGN] = [1, 2, 3];

/**
 * The binary form in which Chromium's spell checker reads a dictionary: a header with a checksum, Hunspell's rules as
 * texts, and the words as a tree of their bytes.
 */
export function browserDictionary(words) {
  const flags = new Map(words.map((word) => [word, 0]));
  for (const letter of LETTERS) flags.set(letter, flags.has(letter) ? WORD_OF_ONE : LETTER);
  for (const sign of SIGNS) flags.set(sign, SIGN);
  const entries = [...flags].map(([word, flag]) => ({ bytes: Buffer.from(word), flag })).sort((a, b) => a.bytes.compare(b.bytes));

  const rules = writeRules();
  const treeStart = HEADER_SIZE + rules.length;
  const tree = measure(entries, 0);
  const content = Buffer.concat([rules, Buffer.alloc(tree.size)]);
  tree.write(content, rules.length, treeStart - rules.length);

  const header = Buffer.alloc(HEADER_SIZE);
  header.write('BDic');
  header.writeUInt16LE(2, 4);
  header.writeUInt32LE(HEADER_SIZE, 8);
  header.writeUInt32LE(treeStart, 12);
  createHash('md5').update(content).digest().copy(header, 16);
  return Buffer.concat([header, content]);
}

/** Four lists of texts after their addresses: groups of flags, affixes, replacements, everything else. */
function writeRules() {
  const lists = [[`AF ${FLAGS.length}`, ...FLAGS.map((flags) => `AF ${flags}`)], [], [], SIGN_RULES];
  const texts = lists.map((list) => Buffer.from([...list, ''].join('\0') + (list.length > 0 ? '\0' : '')));
  const addresses = Buffer.alloc(4 * lists.length);
  let address = HEADER_SIZE + addresses.length;
  texts.forEach((text, index) => {
    addresses.writeUInt32LE(address, 4 * index);
    address += text.length;
  });
  return Buffer.concat([addresses, ...texts]);
}

/** A part of the tree whose size is known before it is written: the words that agree in their first bytes. */
function measure(entries, depth) {
  return entries.length === 1 ? leaf(entries[0], depth) : branch(entries, depth);
}

/** The flags, then what is left of the word. */
function leaf({ bytes, flag }, depth) {
  const rest = bytes.subarray(depth);
  return {
    size: rest.length > 0 ? rest.length + 3 : 2,
    write(target, at) {
      target.writeUInt16BE(flag | (rest.length > 0 ? 0x4000 : 0), at);
      rest.copy(target, at + 2);
    },
  };
}

function branch(entries, depth) {
  const children = [];
  for (let start = 0; start < entries.length;) {
    // Zero stands for a word that ends here; it comes first.
    const byte = entries[start].bytes[depth] ?? 0;
    let end = start + 1;
    while (end < entries.length && entries[end].bytes[depth] === byte) end += 1;
    children.push({ byte, ...measure(entries.slice(start, end), byte === 0 ? depth : depth + 1) });
    start = end;
  }
  const distances = children.map((_child, index) => children.slice(0, index).reduce((sum, { size }) => sum + size, 0));
  const furthest = distances.at(-1);
  const table = children.length > LONGEST_LIST || furthest > 0xffff ? byteTable(children) : byteList(children, furthest > 0xff ? 2 : 1);
  return {
    size: table.size + furthest + children.at(-1).size,
    write(target, at, shift) {
      const start = at + table.size;
      table.write(target, at, distances, start + shift);
      children.forEach((child, index) => child.write(target, start + distances[index], shift));
    },
  };
}

/** Each child's byte with its distance from the end of the list. */
function byteList(children, width) {
  return {
    size: 1 + children.length * (1 + width),
    write(target, at, distances) {
      target[at] = (width === 1 ? 0xe0 : 0xf0) | children.length;
      children.forEach(({ byte }, index) => {
        const place = at + 1 + index * (1 + width);
        target[place] = byte;
        target.writeUIntLE(distances[index], place + 1, width);
      });
    },
  };
}

/** An address in the file for every byte from the first to the last, zero for none; a word that ends here stands before them. */
function byteTable(children) {
  const hasEnd = children[0].byte === 0;
  const first = children[hasEnd ? 1 : 0].byte;
  const count = children.at(-1).byte - first + 1;
  return {
    size: 3 + 4 * (count + (hasEnd ? 1 : 0)),
    write(target, at, distances, start) {
      target.set([hasEnd ? 0xc3 : 0xc2, first, count], at);
      const places = at + 3 + (hasEnd ? 4 : 0);
      children.forEach(({ byte }, index) => {
        target.writeUInt32LE(start + distances[index], byte === 0 ? at + 3 : places + 4 * (byte - first));
      });
    },
  };
}
