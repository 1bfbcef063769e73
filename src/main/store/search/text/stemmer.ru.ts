// A reduced variant of the Snowball Russian stemmer. Its stems are stored in the index, so a
// change to any list needs a migration that rebuilds the full-text rows.

const REFLEXIVE = endings('ся сь')
const PARTICIPLE1 = endings('ивш ывш ующ')
const PARTICIPLE2 = endings('ем нн вш ющ щ')
const ADJECTIVE = endings('ими ыми ей ий ый ой ем им ым ом его ого ему ому их ых ую юю ая яя ою ею')
const VERB_BOTH = endings(
  'ила ыла ена ейте уйте или ыли ей уй ил ыл им ым ен ило ыло ено ят ует уют ит ыт ены ыте',
  'ишь ыете иете',
)
const VERB_SET1 = endings('ишь ешь ите ыть ать')
const NOUN = endings(
  'а ев ов ие ье е иями ями ами еи ии и ией ей ой ий й иям ям ием ем ам ом о у ах иях ях ы ь',
  'ию ью ю ия ья я',
)
const DERIVATIONAL = endings('ост ость')

const CYRILLIC = /[\u0400-\u04ff]/
const PART_PREV = /[ая]$/
const VOWEL = '[аеиоуыэюя]'
const NON_VOWEL = '[^аеиоуыэюя]'
const BEFORE_RV = new RegExp(`^${NON_VOWEL}*${VOWEL}`)
const BEFORE_R2 = new RegExp(`^(?:${NON_VOWEL}*${VOWEL}+${NON_VOWEL}){2}`)

/** The stem of a lower-case Russian word; a word without Cyrillic letters comes back as it is. */
export function stemRu(input: string): string {
  if (input.length < 2 || !isCyrillicWord(input)) return input
  const word = input.replaceAll('ё', 'е')
  const rv = BEFORE_RV.exec(word)?.[0].length ?? word.length
  const r2 = BEFORE_R2.exec(word)?.[0].length ?? word.length

  let stem = stripInflection(strip(word, REFLEXIVE, rv) ?? word, rv)
  stem = strip(stem, ['и'], rv) ?? stem
  stem = strip(stem, DERIVATIONAL, r2) ?? stem
  if (strip(stem, ['нн'], rv) !== undefined) return stem.slice(0, -1)
  return strip(stem, ['ь'], rv) ?? stem
}

export function isCyrillicWord(word: string): boolean {
  return CYRILLIC.test(word)
}

function stripInflection(word: string, rv: number): string {
  return (
    stripParticiple(word, rv) ??
    stripAdjective(word, rv) ??
    stripAfterA(word, VERB_BOTH, rv) ??
    strip(word, VERB_SET1, rv) ??
    strip(word, NOUN, rv) ??
    word
  )
}

function stripParticiple(word: string, rv: number): string | undefined {
  return stripAfterA(word, PARTICIPLE1, rv) ?? stripAfterA(word, PARTICIPLE2, rv)
}

function stripAdjective(word: string, rv: number): string | undefined {
  const rest = strip(word, ADJECTIVE, rv)
  return rest === undefined ? undefined : (stripParticiple(rest, rv) ?? rest)
}

function stripAfterA(word: string, list: readonly string[], region: number): string | undefined {
  const rest = strip(word, list, region)
  return rest !== undefined && PART_PREV.test(rest) ? rest : undefined
}

/** The word without the longest ending of the list that starts at or after `region`, if any. */
function strip(word: string, list: readonly string[], region: number): string | undefined {
  const ending = list.find((each) => word.length - each.length >= region && word.endsWith(each))
  return ending === undefined ? undefined : word.slice(0, -ending.length)
}

function endings(...lines: string[]): readonly string[] {
  return lines.flatMap((line) => line.split(' ')).sort((a, b) => b.length - a.length)
}
