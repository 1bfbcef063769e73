// What a transcript says with a name: who speaks, who is to answer, or neither. Only clear cases count,
// since a wrong name would stand over every turn of a speaker.

export type MentionKind = 'selfIntro' | 'address'

const SENTENCE_END = /[.!?…]/
/** «Анна Сергеевна» and "Peter Smith" may be listed by their first names. */
const FURTHER_NAMES = /^(?:\s+\p{Lu}\p{L}+)+/u

const INTRODUCTION = /(?<!\p{L})(?:я|меня зовут|i['’]?m|i am|my name(?: is|['’]s))\s+$/iu
/** "I'm Peter's boss", «Я Яна видел». */
const NOT_ONESELF = /^['’]s(?!\p{L})|^\s+\p{Ll}+л[аи]?(?!\p{L})/u
/** Any other «это» may be about somebody else. */
const GREETING_WITH_THIS_IS =
  /^(?:(?:всем|привет|здравствуйте|добр[а-я]+|день|утро|вечер|коллеги|hi|hello|hey|good|morning|afternoon|evening|everyone|everybody|all)\P{L}+)+(?:это|this is)\s+$/iu
const ENDS_THERE = /^(?:\s+(?:из|from)\s[^,.!?…]+)?(?:$|[.!…](?!\s*(?:он|она|he|she)(?!\p{L})))/iu

/** What is said in such a sentence is somebody else's word, or no fact. */
const QUOTED =
  /(?<!\p{L})(?:said|says|saying|told|tells|goes|thinks|imagine|suppose|pretend|(?:that|if) (?:i|my)|говор(?:ит|ят|ил\p{L}*)|сказал\p{L}*|ответил\p{L}*|пишет|написал\p{L}*|звон[ия]т|позвонил\p{L}*|дума(?:ет|ют|л\p{L}*)|мол|допустим|представь\p{L}*|(?:что|если) (?:я|меня))(?!\p{L})/iu
/** Whoever is spoken of before an introduction has made it. */
const SOMEBODY_ELSE =
  /(?<!\p{L})(?:he|she|they|someone|somebody|guy|man|woman|client|customer|caller|called|wrote|writes|answered|replied|он|она|они|кто-то|мужчина|мужик|парень|женщина|девушка|клиент)(?!\p{L})/iu

/** A call opens a sentence, but for such small words. */
const OPENING =
  /(?:^|[^\p{L}\s'’,]|(?<!\p{L})(?:hi|hey|hello|yes|no|thanks|thank you|ok|okay|so|well|sorry|please|ты|вы|да|нет|ну|так|привет|коллеги|спасибо|слушай|скажи|извини|прости))[\s,]*$/iu
/** By a comma, which recognition may leave out of a question. */
const SET_OFF =
  /^\s*[,?!]|^\s+(?:ты|вы|что|как|когда|где|what|how|(?:are|can|could|do|will) you)\s[^.!…]*\?/iu
const ASKS_OR_EXCLAIMS = /^[^.!?…]*[?!]/
/** "Chidi, he lent it to me" is about Chidi. */
const THIRD_PERSON = /^\s*,\s*(?:he|she|they|он|она|они)(?!\p{L})/iu
/** So is a statement that goes on like this. */
const DESCRIPTION =
  /^\s*,\s*(?:his|her|their|my|our|an?|the|who|whose|as|apparently|of course|you know|котор\p{L}+|мо[йя]|наш\p{L}*|как (?:всегда|обычно)|кстати|конечно|видимо|наверное|кажется|например|тоже)(?!\p{L})/iu
const NEXT_OF_A_LIST = /^\s*,\s*\p{Lu}\p{L}/u

const lastSentence = (text: string) => text.split(SENTENCE_END).at(-1) ?? ''

function introduces(before: string, after: string): boolean {
  if (SOMEBODY_ELSE.test(lastSentence(before))) return false
  if (QUOTED.test(after.split(SENTENCE_END, 1).join())) return false
  if (INTRODUCTION.test(before)) return !NOT_ONESELF.test(after)
  return GREETING_WITH_THIS_IS.test(before) && ENDS_THERE.test(after)
}

function callsOut(before: string, after: string): boolean {
  if (!SET_OFF.test(after) || THIRD_PERSON.test(after)) return false
  if (ASKS_OR_EXCLAIMS.test(after)) return OPENING.test(before) || /,\s*$/.test(before)
  return OPENING.test(before) && !DESCRIPTION.test(after) && !NEXT_OF_A_LIST.test(after)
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
  if (QUOTED.test(lastSentence(before))) return undefined
  if (!isShortForm && introduces(before, after)) return 'selfIntro'
  const isCall =
    callsOut(before, after) || (isShortForm && /ь$/iu.test(word) && OPENING.test(before))
  return isCall ? 'address' : undefined
}
