/*
 * Feeds short written dialogues to the name attribution and compares which speaker gets which
 * name. The first table covers the counting of votes and the choice between similar names. The
 * later ones vary a single sentence, to test whether it is read as an introduction, a call or mere
 * talk about somebody. The last test checks the summary meant for the log.
 */
import { expect, test } from 'vitest'
import { attributeSpeakerNames, describeAttribution } from './speakerNameAttribution.ts'

/** "1: text | 2: text" */
const turns = (dialogue: string) =>
  dialogue.split(' | ').map((line) => ({ speakerId: line.charAt(0), text: line.slice(3) }))

/**
 * Gives an object from speaker to name, in which speakers without a name do not appear.
 */
const namesIn = (dialogue: string, listed: readonly string[]) =>
  Object.fromEntries(attributeSpeakerNames(turns(dialogue), listed).assigned)

// Each row holds a title, the listed names, the dialogue and the expected names. One call is too
// few, while two that the same speaker answers are enough. Three votes of five win, but two
// against two leave the name unassigned. An answer counts up to the second turn after the call.
// Thanks count for the speaker before: "Me. | Thanks, Anna." speaks for 2, although 3 talks next.
test.each<readonly [string, readonly string[], string, Record<string, string>]>([
  [
    'a full and a short call',
    ['Саша'],
    '1: Саша, как? | 2: Ок | 1: Ясно. Саш, а срок? | 2: Да',
    { 2: 'Саша' },
  ],
  ['a name of three letters', ['Оля'], '1: Оль скажи | 2: Да | 1: а ты Оля? | 2: Да', { 2: 'Оля' }],
  ['an answer after two turns', ['Саша'], '1: Саша, Саша! | 1: Эй | 2: Да', { 2: 'Саша' }],
  ['an answer after three turns', ['Саша'], '1: Саша, Саша! | 1: Эй | 1: Эй | 2: Да', {}],
  ['one call', ['Саша'], '1: Саша, как? | 2: Ок', {}],
  ['mentions', ['Саша'], '1: спроси у Саши завтра и Саша скажет | 2: Ок', {}],
  ['"это"', ['Пётр'], '1: Алло, это Пётр, слышно? | 2: Да | 1: Это Пётр, да? | 2: Да', {}],
  [
    'a short introduction',
    ['Том Бейкер'],
    '1: Привет | 2: Том Бейкер, закупки | 1: Том, договор у вас? | 2: Да | 1: Том, подпишите | 2: Ок',
    { 2: 'Том Бейкер' },
  ],
  ['a longer word', ['Оля'], '1: Олимпиада, Олимпиада! | 2: Да', {}],
  ['split votes', ['Саша'], '1: Саша, Саша! | 2: Да | 1: Саша, Саша! | 3: Да', {}],
  [
    'three votes of five',
    ['Саша'],
    '1: Саша, Саш, Саша! | 2: Да | 1: Саша, Саш! | 3: Да',
    { 2: 'Саша' },
  ],
  ['"я" and a first name', [' Пётр Иванов '], '1: Всем привет, я Петр.', { 1: 'Пётр Иванов' }],
  ['"меня зовут"', ['Алёна', 'АЛЕНА', ' '], '1: Меня зовут Алёна', { 1: 'Алёна' }],
  ['another case after "я"', ['Саша'], '1: я Саше сказал | 2: Да', {}],
  ['an introduction across turns', ['Саша'], '1: это я | 1: Саша', {}],
  ["I'm", ['Alice'], "1: Hi, I'm Alice, from sales. | 2: Hello", { 1: 'Alice' }],
  [
    '"I am" and "my name is"',
    ['Al', 'Bo'],
    '1: I am Al! | 2: My name is Bo.',
    { 1: 'Al', 2: 'Bo' },
  ],
  [
    'English calls',
    ['Alice'],
    '1: Alice, how? | 2: OK | 1: Thanks Alice! | 2: Sure',
    { 2: 'Alice' },
  ],
  [
    'English mentions',
    ['Alice'],
    "1: I'm Alice's boss, this is Alice, I asked Alice, I am, Alice's too. | 2: Yes | 1: Alice said so. Alice's idea! | 2: Yes",
    {},
  ],
  [
    'an English list',
    ['Alice'],
    '1: We met Bob, Alice, and Carol. | 2: OK | 1: So Bob, Alice, and you? | 2: Yes',
    {},
  ],
  ['an answer to Alice', ['Alice'], '2: Are you? | 1: I am, Alice. | 2: Good', {}],
  ['a similar name', ['Mark'], '1: Mary, how? | 2: OK | 1: Market, Mary? | 2: Sure', {}],
  [
    'names alike',
    ['Мария', 'Марина'],
    '1: Марина, как? | 2: Да | 1: Марин, а? | 2: Да',
    { 2: 'Марина' },
  ],
  [
    'one person known by two names',
    ['Саша Ким', 'Саша'],
    '1: Саша, как? | 2: Ок | 1: Саш, а срок? | 2: Да',
    { 2: 'Саша' },
  ],
  [
    'two who share a first name',
    ['Анна Ким', 'Анна Орлова'],
    '1: Я Анна Орлова. | 2: Я Анна.',
    { 1: 'Анна Орлова' },
  ],
  [
    'two names for one voice',
    ['Оля', 'Саша'],
    '3: Оля, Оля! | 2: Да | 1: Саша, Саш, Саша! | 2: Да',
    { 2: 'Саша' },
  ],
  [
    'one person called by a full and a first name',
    ['Анна', 'Анна Орлова'],
    '1: Анна Орлова, как? | 2: Да | 1: Анна, а срок? | 2: Да',
    { 2: 'Анна Орлова' },
  ],
  [
    'thanks, which are for who has just spoken',
    ['Anna', 'Boris'],
    '1: Who starts? | 2: Me. | 1: Thanks, Anna. Next? | 3: Me. | 1: Thanks, Boris. Risks? | 2: Many. | 1: Thanks, Anna. And you? | 3: None. | 1: Thanks, Boris.',
    { 2: 'Anna', 3: 'Boris' },
  ],
  [
    'colleagues who are also talked about',
    ['Олег', 'Вера'],
    '1: Олег, начнёшь? | 2: Да. Вера всё проверила. | 3: Олег помог. | 1: Вера, когда отчёт? | 3: Завтра. | 1: Олег, успеешь? | 2: Да. | 1: Вера, а ты? | 3: Да.',
    { 2: 'Олег', 3: 'Вера' },
  ],
  [
    'somebody absent whom both speak of',
    ['Марк'],
    '1: А Марк? | 2: Марк в отпуске. | 1: Что, Марк? Опять? | 2: Да. Марк вернётся в мае.',
    {},
  ],
])('%s', (_, names, dialogue, expected) => {
  // The whole result is compared, so a name given to one speaker too many fails as well.
  expect(namesIn(dialogue, names)).toEqual(expected)
})

// A single introduction is enough, without any calls. In «меня зовут Анна Орлова» the surname is
// dropped before matching, which leaves "меня зовут @.".
test.each([
  ['Иван', 'Всем привет, я Иван.'],
  ['Александра', 'Я Александра.'],
  ['Ян', 'Добрый день, я Ян, аналитик.'],
  ['Яна', 'Ой, да, привет, я Яна.'],
  ['Peter', "Well, I'm Peter."],
  ['Иван', 'Всем привет, это Иван. Начнём?'],
  ['Peter', 'Hi everyone! This is Peter from sales.'],
  ['Анна', 'Я отвечаю за продажи, меня зовут Анна Орлова.'],
  ['Женя', 'Меня зовут Женя, мне сказали подключиться.'],
  ['Женя', 'Меня зовут Женя я из поддержки.'],
  ['Peter', "I'd like to start, I'm Peter."],
  ['Peter', "As I said, I'm Peter, and they told me to join."],
])('%s introduces themself: %s', (name, text) => {
  // Several names begin with another one, such as Ян and Яна or Иван and Иванов, so a match on the
  // beginning alone would pick the wrong person.
  const listed = ['Иванов', 'Иван', 'Александр', 'Александра', 'Ян', 'Яна', 'Анна', 'Женя', 'Peter']
  expect(namesIn(`1: ${text} | 2: OK`, listed)).toEqual({ 1: name })
})

test.each([
  "A man came and said, I'm Peter from the bank.",
  "She goes, hi, I'm Peter's boss. He was like, I'm Peter.",
  "I'm Peter, he says, from the bank.",
  'Imagine my name is Peter.',
  'Hi all, this is Peter. He has just joined.',
  'Всем привет, это Пётр, наш новый коллега.',
  'Мне звонят: здравствуйте, я Пётр из банка.',
  'Клиентка представилась: меня зовут Яна.',
  'Оказалось, что я Пётр.',
  'Я, Пётр, так не думаю.',
  'Я Яна видел вчера.',
  'Я Пётр Первый читаю, толстая книга.',
])('nobody introduces themself: %s', (text) => {
  expect(namesIn(`1: ${text} | 2: OK`, ['Peter', 'Пётр', 'Ян', 'Яна'])).toEqual({})
})

/**
 * One call would never assign a name, so the sentence comes twice and speaker 2 answers both
 * times. The outcome then depends on how the sentence is read.
 */
const saidTwice = (text: string) => `1: ${text} | 2: Да | 1: ${text} | 2: Да`

// Several commas need a further sign of address: «Иван, подготовь смету, договор, акт» has one in
// its verb. With a single comma, as in "Chidi, go ahead.", none is needed.
test.each([
  'Chidi, what do you think?',
  'Chidi, go ahead.',
  'Well, Chidi, shall we?',
  'Thanks, Chidi.',
  'Good morning, Chidi.',
  'Иван, что скажешь?',
  'Ну что, Иван, поехали.',
  'Спасибо, Иван!',
  'Спасибо, Иван, всё ясно, расходимся.',
  'Иван, спасибо, понял.',
  'Хорошо, Иван, давай дальше.',
  'Иван, подготовь смету, договор, акт.',
  'Иван, расскажи, как прошла встреча.',
  'Иван Сергеевич, вы с нами?',
  'Chidi could you go first?',
  'Okay Chidi how far are we?',
  'Иван ты с нами?',
  'Ну Иван покажи экран.',
  'Спасибо Иван всё ясно.',
])('the other one is called: %s', (text) => {
  // Takes the expected name from the sentence itself. A sentence with neither name would give
  // undefined, which toEqual treats like a missing entry.
  const [name] = /Chidi|Иван/.exec(text) ?? []
  expect(namesIn(saidTwice(text), ['Chidi', 'Иван'])).toEqual({ 2: name })
})

// Near misses of the table above. "Chidi told you about it." lacks the question mark that makes
// "Chidi could you go first?" a call. «Иван, говорят, уехал» has two commas but no word of
// address. "Chidi, he lent it to me." is ruled out by its "he".
test.each([
  'Chidi, he lent it to me.',
  'Chidi, who works at the bank, lent it to me.',
  'So Chidi, my neighbour, lent it to me.',
  'Chidi, from accounting, lent it to me.',
  'Chidi? He quit.',
  'Иван, он мне одолжил.',
  'Иван, говорят, уехал.',
  'Иван уехал. Иван вернётся.',
  'Я спросил у Ивана, и всё.',
  'Были Пётр, Иван, Мария.',
  'Chidi told you about it.',
  'Chidi and I can help you.',
  'Иван ведь звонил вам.',
  'Иван вам звонил?',
])('somebody else is talked about: %s', (text) => {
  expect(namesIn(saidTwice(text), ['Chidi', 'Иван'])).toEqual({})
})

test('the line for the log holds counts only', () => {
  // Оля is called once and answered by 1, which is one vote and too few. Саша is called twice and
  // answered by 2 both times. That makes three addresses, all answered, and one name assigned.
  const dialogue = turns('3: Оля, ну | 1: Саша, как? | 2: Ок | 1: Саша, а срок? | 2: Да')

  // Neither names nor spoken words may appear in this line; the 2 passed in is the number of
  // listed names.
  expect(describeAttribution(attributeSpeakerNames(dialogue, ['Саша', 'Оля']), 2)).toBe(
    'votes [2/2 1/1] of 2 names; addresses 3 (answered 3), self-intros 0; assigned 1',
  )
})
