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

const HELLO = 'hi|hey|hello|thanks|thank you|(?:good|добр[оы]\\S) \\S+|привет|здравствуйте|спасибо'
const GREETING = oneOf(`${HELLO}|nice|welcome|morning|всем|коллеги|очень|приятно|рад`)
const PARTICLE = oneOf('so|and|well|yes|yeah|okay|right|sure|а|и|ну|да|итак')
/** Words said to somebody who is there. */
const YOU = oneOf(`${HELLO}|you|we|please|ты|вы|мы|у тебя|у вас|пожалуйста`)
const THEY = oneOf('he|she|он|она')
/** Verbs whose subject is "you": «расскажи», «можешь», «подготовьте», «не забудь». */
const YOUR_VERB = oneOf('(?:не )?\\p{L}{3,}(?:[ауя]й|[жмнрш]и|[вдш]ь|[еёийь]те)')
/** "@ how …?", "@ could you …?", «@ а …?»: here "@" cannot be the subject. */
const QUESTION = `(?:${oneOf('how|wh\\p{L}+|are|do|а|ну')}|\\p{L}+ ${YOU}).*[?]$`

const START = '^[^\\p{L}@\\n]*'
/** «@ …», «Ну, добрый день, @ …», "Wait, @ …" */
const OPENING = `${START}(?:(?:${GREETING}|${PARTICLE}),? )*(?:\\p{L}+, )?@`

/** "Oh, …", «Ну вот, …» */
const SMALL_WORDS = `(?:(?=${PARTICLE}|\\p{L}{1,3}(?!\\p{L}))\\p{L}+\\P{L}+)*`
/** "Hi everyone, …", «Ну а …», «Я отвечаю за продажи, …», but not "A man came and said, …" */
const OWN_WORDS = `${START}(?!.*${THEY}.*@)${SMALL_WORDS}(?:${GREETING}.*|(?:as )?[iя](?:[ ']\\p{L}+){1,4}, )?`
const I_AM = oneOf("я|меня зовут|i'?m|i am|my name(?: is|'s)")
/** "I'm @'s boss", «Я @ читаю». */
const NOT_ONESELF = "'s|(?<=я @) (?!(?:из|от|с|и) )[а-яё]"

const TALKED_ABOUT = anyOf(`@\\P{L}*${THEY}[^?\\n]*$`)
const INTRODUCTION = anyOf(
  `${OWN_WORDS}${I_AM} @(?!${NOT_ONESELF})`,
  // "Hi all, this is @, our new colleague" is about somebody else.
  `${GREETING}(?:.*\\n)?.*${oneOf("это|this is|it's")} @(?: (?:из|from) [^,\\n]+)?[.!?…]*$`,
)
const REPLY = anyOf(`(?:,|${GREETING}) @[.…]*$`)
const CALL = anyOf(
  `${START}@[!?]+(?![^])`, // the turn's last word
  `(?:,|${YOU}) @[!?]`,
  `${START}${oneOf(HELLO)},? @`,
  // Two commas may enclose a description: "@, our neighbour, …"
  `${OPENING},(?:[^,\\n]*$|.*(?:[!?]$|${YOU}))`,
  // Speech recognition often leaves out the comma.
  `${OPENING}(?:,? (?:${YOU}|${YOUR_VERB}|${QUESTION})| ${oneOf('i|я')})`,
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
