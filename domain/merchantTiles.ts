import { normaliseName } from './merchants';

const colours = [
  '#d37676',
  '#d5c070',
  '#86ab56',
  '#70b488',
  '#4870a1',
  '#2f3162',
  '#b179d5',
  '#651346',
  '#4ffad2',
  '#e16b28',
  '#213c37',
  '#3d9eff',
];
/** White can't be read on them. */
const bright = ['#d5c070', '#86ab56', '#70b488', '#4ffad2', '#3d9eff'];

interface MerchantTile {
  letter: string;
  colour: string;
  letterColour: string;
}

/** What stands for a merchant without a logo: the same wherever it shows. */
export function merchantTile(name: string): MerchantTile {
  const sum = Array.from(normaliseName(name)).reduce((total, letter) => (total * 31 + letter.codePointAt(0)!) % 9973, 7);
  const colour = colours[sum % colours.length];
  return {
    letter: Array.from(name.trim())[0]?.toUpperCase() ?? '',
    colour,
    letterColour: bright.includes(colour) ? '#1a1c1e' : '#FFFFFF',
  };
}
