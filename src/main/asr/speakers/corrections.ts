import fs from 'node:fs'

/** From the way recognition writes a term, in lower case, to the way it should be written. */
export type Corrections = ReadonlyMap<string, string>

const WORD_CHARACTER = '[а-яёА-ЯЁa-zA-Z0-9]'

// Corrections run for every segment of a meeting, and a long list is slow to compile.
const matchers = new WeakMap<Corrections, RegExp>()

/** Reads lines of the form "React Native; реакт нейтив, риэкт нэйтив". */
export function loadCorrections(filePath: string): Corrections {
  const corrections = new Map<string, string>()
  for (const line of readLines(filePath)) {
    const separator = line.indexOf(';')
    if (separator < 0 || line.startsWith('#')) continue

    const canonical = line.slice(0, separator).trim()
    for (const piece of line.slice(separator + 1).split(',')) {
      const variant = piece.trim().toLowerCase()
      if (variant) corrections.set(variant, canonical)
    }
  }
  return corrections
}

function readLines(filePath: string): string[] {
  if (filePath === '') return []
  try {
    const lines = fs.readFileSync(filePath, 'utf8').split('\n')
    return lines.map((line) => line.trim())
  } catch {
    console.warn('Kelo ASR: glossary not found; skipping correction')
    return []
  }
}

function compile(corrections: Corrections): RegExp {
  const longestFirst = [...corrections.keys()].sort((a, b) => b.length - a.length)
  const variants = longestFirst.map((variant) => RegExp.escape(variant)).join('|')
  return new RegExp(`(?<!${WORD_CHARACTER})(?:${variants})(?!${WORD_CHARACTER})`, 'gi')
}

/** Replaces whole words and phrases in one pass, whatever their case. */
export function applyCorrections(text: string, corrections: Corrections): string {
  if (corrections.size === 0) return text
  const matcher = matchers.get(corrections) ?? compile(corrections)
  matchers.set(corrections, matcher)
  return text.replace(matcher, (match) => corrections.get(match.toLowerCase()) ?? match)
}
