// The language of the generated speech models: a word is one tone, and a voice is a second,
// higher tone that sounds along with it. Each tone sits in the middle of a mel band.

export const MEL_BANDS = 128

/** Every word that the generated recognizer knows. */
export const VOCABULARY: readonly string[] = [
  ...'привет коллеги обсудим бюджет проекта релиз будет в пятницу'.split(' '),
  ...'нужно проверить отчёт договор сроки реакт да хорошо спасибо'.split(' '),
  ...'hello team the budget release is ready on friday thanks'.split(' '),
]

/** Voice n is reported as speaker slot n by the generated diarizer. */
export const VOICE_COUNT = 8

// Tones three bands apart are still told apart after lossy coding.
export const wordBand = (word: number) => 12 + 3 * word
export const voiceBand = (voice: number) => 99 + 3 * voice

// The Slaney scale is linear up to 1 kHz (15 mel) and logarithmic above.
const LOG_STEP = Math.log(6.4) / 27

function melScale(topHz: number) {
  const melPerBand = (15 + Math.log(topHz / 1000) / LOG_STEP) / (MEL_BANDS + 1)
  /** Where a band peaks; it falls to zero at the peaks of its neighbours. */
  const hz = (band: number) => {
    const mel = (band + 1) * melPerBand
    return mel < 15 ? (mel * 200) / 3 : 1000 * Math.exp((mel - 15) * LOG_STEP)
  }
  /** The height of a band's triangle, which gives all bands the same area. */
  const height = (band: number) => 2 / (hz(band + 1) - hz(band - 1))
  return { hz, height }
}

/** sherpa-onnx ends its bands 400 Hz below the Nyquist frequency. */
export const WORD_SCALE = melScale(7600)
export const VOICE_SCALE = melScale(8000)
