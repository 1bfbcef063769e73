// What a transcript says with a name: who speaks, who is to answer, or neither. Only clear cases count,
// since a wrong name would stand over every turn of a speaker.

export type MentionKind = 'selfIntro' | 'address'

const oneOf = (words: string) => `(?<!\\p{L})(?:${words})(?!\\p{L})`
const pattern = (source: string) => new RegExp(source, 'iu')

const SENTENCE_END = /[.!?…]/
/** «Анна Сергеевна» and "Peter Smith" may be listed by their first names. */
const FURTHER_NAMES = /^(?:\s+\p{Lu}\p{L}+)+/u

const THEY = 'he|she|they|он|она|они'
/** What is said after such a word is somebody else's, or no fact. */
const QUOTING = oneOf(
  'said|says|saying|told|tells|goes|thinks|imagine|suppose|pretend|говор(?:ит|ят|ил\\p{L}*)|сказал\\p{L}*|ответил\\p{L}*|пишет|написал\\p{L}*|звон[ия]т|позвонил\\p{L}*|дума(?:ет|ют|л\\p{L}*)|мол|допустим|представь\\p{L}*',
)
const QUOTED = pattern(QUOTING)

/** «Оказалось, что я Пётр» tells no fact. */
const INTRODUCTION =
  /(?<!\p{L}|(?:that|if|что|если) )(?:я|меня зовут|i['’]?m|i am|my name(?: is|['’]s))\s+$/iu
/** "I'm Peter's boss", «Я Яна видел». */
const NOT_ONESELF = /^['’]s(?!\p{L})|^\s+\p{Ll}+л[аи]?(?!\p{L})/u
/** Any other «это» may be about somebody else. */
const GREETING_WITH_THIS_IS =
  /^(?:(?:всем|привет|здравствуйте|добр[а-я]+|день|утро|вечер|коллеги|hi|hello|hey|good|morning|afternoon|evening|everyone|everybody|all)\P{L}+)+(?:это|this is)\s+$/iu
const ENDS_THERE = /^(?:\s+(?:из|from)\s[^,.!?…]+)?(?:$|[.!…](?!\s*(?:он|она|he|she)(?!\p{L})))/iu
/** "As I said" quotes nobody else. */
const OWN_WORDS = /(?<!\p{L})(?:i|we|я|мы)(?: уже)? \p{L}+/giu
/** Whoever is spoken of before an introduction has made it. */
const SOMEBODY_ELSE = pattern(
  oneOf(
    `${THEY}|someone|somebody|guy|man|woman|caller|called|wrote|writes|answered|replied|кто-то|мужчина|мужик|парень|женщина|девушка`,
  ),
)
/** "I'm Peter, he says, from the bank." */
const QUOTED_AFTER = pattern(`^\\s*,\\s*(?:(?:${THEY})\\s+)?${QUOTING}`)

const SMALL_WORDS = oneOf(
  'hi|hey|hello|yes|no|thanks|thank you|ok|okay|so|well|sorry|please|great|right|ты|вы|да|нет|ну|так|итак|привет|коллеги|спасибо|пожалуйста|слушай|смотри|скажи|давай|извини|прости|хорошо|отлично|окей|поняла?',
)
/** A call opens a sentence, but for small words. */
const OPENING = pattern(`(?:^|[^\\p{L}\\s'’,]|${SMALL_WORDS})[\\s,]*$`)
/** By a comma, which recognition may leave out of a question. */
const SET_OFF =
  /^\s*[,?!]|^\s+(?:ты|вы|что|как|когда|где|what|how|(?:are|can|could|do|will) you)\s[^.!…]*\?/iu
const ASKS_OR_EXCLAIMS = /^[^.!?…]*[?!]/
/** "Chidi, he lent it to me" is about Chidi. */
const THIRD_PERSON = pattern(`^\\s*,\\s*${oneOf(THEY)}`)
const SUBORDINATE = oneOf('как|что|где|когда|кто|сколько|чтобы|если|if|when')
/** So is a statement like one of these, unlike «Иван, спасибо, понял» or «Иван, скажи, когда релиз». */
const DESCRIPTIONS = [
  /^\s*,\s*(?:his|her|their|my|our|an?|the|who|whose|котор\p{L}+|его|её|мо[йя]|наш\p{L}*)(?!\p{L})/iu,
  pattern(`^\\s*,(?![^.]*${SMALL_WORDS}(?:[,.]|$))[^,.]+,(?!\\s*${SUBORDINATE})`),
  /^\s*,\s*\p{Lu}\p{L}/u,
]

const lastSentence = (text: string) => text.split(SENTENCE_END).at(-1) ?? ''

function introduces(before: string, after: string): boolean {
  const lead = lastSentence(before).replace(OWN_WORDS, '')
  if (QUOTED.test(lead) || SOMEBODY_ELSE.test(lead) || QUOTED_AFTER.test(after)) return false
  if (INTRODUCTION.test(before)) return !NOT_ONESELF.test(after)
  return GREETING_WITH_THIS_IS.test(before) && ENDS_THERE.test(after)
}

function callsOut(before: string, after: string): boolean {
  if (!SET_OFF.test(after) || THIRD_PERSON.test(after)) return false
  if (ASKS_OR_EXCLAIMS.test(after)) return OPENING.test(before) || /,\s*$/.test(before)
  return OPENING.test(before) && !DESCRIPTIONS.some((description) => description.test(after))
}

/** Of the name that `text` says as `word`. A short form such as «Оль» is only ever called out. */
export function kindOfMention(
  text: string,
  start: number,
  word: string,
  isShortForm: boolean,
): MentionKind | undefined {
  const before = text.slice(0, start)
  const after = text.slice(start + word.length).replace(FURTHER_NAMES, '')
  if (!isShortForm && introduces(before, after)) return 'selfIntro'
  if (QUOTED.test(lastSentence(before))) return undefined
  const isCall =
    callsOut(before, after) || (isShortForm && /ь$/iu.test(word) && OPENING.test(before))
  return isCall ? 'address' : undefined
}
