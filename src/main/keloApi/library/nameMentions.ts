// What a speaker does with a name. The patterns read the sentences around it, one on a line, with "@"
// in its place: "Thanks, @." Only clear cases count, since a wrong name would stand over every turn.

/** A reply, such as thanks, is for who has just spoken, and a call for who is to speak. */
export type MentionKind = 'introduction' | 'reply' | 'call' | 'remark'

/** Characters on either side of a name. To read a whole lecture for each one would take seconds. */
const REACH = 300
/** «Анна Сергеевна» and "Peter Smith" may be listed by their first names. */
const FURTHER_NAMES = /^(?:\s+\p{Lu}\p{L}+)+/u

const oneOf = (words: string) => `(?<!\\p{L})(?:${words})(?!\\p{L})`
const anyOf = (...patterns: string[]) => new RegExp(patterns.join('|'), 'imu')

const HELLO = 'hi|hey|hello|thanks|thank you|привет|здравствуйте|спасибо'
const GREETING = oneOf(
  `${HELLO}|nice|welcome|good|morning|добр\\p{L}+|всем|коллеги|очень|приятно|рад`,
)
const PARTICLE = oneOf('so|and|well|yes|yeah|okay|right|sure|а|и|ну|да|итак')
const YOU = oneOf(`${HELLO}|you|we|please|ты|тебе|вы|вам|мы|пожалуйста`)
const THEY = oneOf('he|she|он|она')
/** «Расскажи», «подготовьте», «не забудь». */
const REQUEST = '(?!кстати|если)(?:не )?\\p{L}+(?:[аеуя]й|и|[вд]ь)(?:те|сь|тесь)?(?!\\p{L})'

const START = '^[^\\p{L}@\\n]*'
/** «@, …», «Ну что, @, …», "Wait, @, …" */
const OPENING = `${START}(?:(?:${GREETING}|${PARTICLE})(?:.*,)?\\s*|\\p{L}+,\\s*)?@,`

/** "Oh, …", «Ну вот, …» */
const SMALL_WORDS = `(?:(?=${PARTICLE}|\\p{L}{1,3}(?!\\p{L}))\\p{L}+\\P{L}+)*`
/** "Hi everyone, …", «Ну а …», «Я отвечаю за продажи, …», but not "A man came and said, …" */
const OWN_WORDS = `${START}(?!.*${THEY}.*@)${SMALL_WORDS}(?:${GREETING}.*|(?:as )?[iя](?:[ ']\\p{L}+){1,4}, )?`
const I_AM = oneOf("я|меня зовут|i'?m|i am|my name(?: is|'s)")
/** "I'm @'s boss", «Я @ читаю». */
const NOT_ONESELF = "'s| (?!(?:из|от|с|и) )[а-яё]"

const TALKED_ABOUT = anyOf(`@\\P{L}*${THEY}[^?\\n]*$`)
const INTRODUCTION = anyOf(
  `${OWN_WORDS}${I_AM} @(?!${NOT_ONESELF})`,
  // "Hi all, this is @, our new colleague" is about somebody else.
  `${GREETING}.*\\n?.*${oneOf("это|this is|it's")} @(?: (?:из|from) [^,\\n]+)?[.!?…]*$`,
)
const REPLY = anyOf(`(?:,|${GREETING}) @[.…]*$`)
const CALL = anyOf(
  `${START}@[!?]+(?![^])`,
  `(?:,|${GREETING}|${YOU}) @[!?]`,
  `${oneOf(HELLO)},? @,`,
  `${OPENING}(?:[^,\\n]*|.*[!?])$`,
  `${OPENING} ${REQUEST}`,
  `${OPENING}.*${YOU}`,
)

/** Of the name that `text` says as `word`. */
export function kindOfMention(text: string, start: number, word: string): MentionKind {
  const before = text.slice(Math.max(0, start - REACH), start)
  const after = text.slice(start + word.length, start + REACH).replace(FURTHER_NAMES, '')
  const passage = `${before}@${after}`.replaceAll('’', "'").replace(/(?<=[.!?…])\s+/gu, '\n')

  if (TALKED_ABOUT.test(passage)) return 'remark'
  if (INTRODUCTION.test(passage)) return 'introduction'
  if (REPLY.test(passage)) return 'reply'
  return CALL.test(passage) ? 'call' : 'remark'
}
