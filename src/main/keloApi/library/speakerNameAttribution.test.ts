import { expect, test } from 'vitest'
import { attributeSpeakerNames, describeAttribution } from './speakerNameAttribution.ts'

/** "1: text | 2: text" */
const turns = (dialogue: string) =>
  dialogue.split(' | ').map((line) => ({ speakerId: line.charAt(0), text: line.slice(3) }))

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
  // Introductions.
  ['a name within a surname', ['Иванов', 'Иван'], '1: Всем привет, я Иван.', { 1: 'Иван' }],
  [
    'a name within a name',
    ['Александр', 'Александра', 'Ян', 'Яна'],
    '1: Я Александра. | 2: А меня зовут Александр. | 3: Добрый день, я Ян, аналитик. | 4: Я Яна.',
    { 1: 'Александра', 2: 'Александр', 3: 'Ян', 4: 'Яна' },
  ],
  ['somebody whom "я" saw', ['Ян', 'Яна'], '1: Я Яна видел вчера. | 2: Да', {}],
  ['"это" after a greeting', ['Иван'], '1: Всем привет, это Иван. Начнём?', { 1: 'Иван' }],
  ['"это" of a colleague', ['Иван'], '1: Всем привет, это Иван, наш новый коллега.', {}],
  [
    '"this is" after a greeting',
    ['Peter'],
    '1: Hi everyone! This is Peter from sales.',
    { 1: 'Peter' },
  ],
  ['"this is" of a colleague', ['Peter'], '1: Hi all, this is Peter. He has just joined.', {}],
  [
    'what else one says of oneself',
    ['Анна', 'Peter'],
    "1: Я отвечаю за продажи, меня зовут Анна Орлова. | 2: I'd like to start, I'm Peter.",
    { 1: 'Анна', 2: 'Peter' },
  ],
  [
    'what others have said besides',
    ['Женя', 'Peter'],
    "1: Меня зовут Женя, мне сказали подключиться. | 2: As I said, I'm Peter, and they told me to join.",
    { 1: 'Женя', 2: 'Peter' },
  ],
  ...[
    "A man came and said, I'm Peter from the bank.",
    "She goes, hi, I'm Peter's boss. He was like, I'm Peter.",
    "I'm Peter, he says, from the bank.",
    'Imagine my name is Peter.',
    'Мне звонят: здравствуйте, я Пётр из банка.',
    'Он говорит, меня зовут Пётр.',
    'Оказалось, что я Пётр.',
    'Я, Пётр, так не думаю.',
  ].map((text) => [`quoted: ${text}`, ['Peter', 'Пётр'], `1: ${text} | 2: OK`, {}] as const),
  // Calls, each made twice.
  ...[
    ['Chidi', 'Chidi, what do you think?'],
    ['Chidi', 'Chidi, go ahead.'],
    ['Chidi', 'Well, Chidi, shall we?'],
    ['Иван', 'Иван, что скажешь?'],
    ['Иван', 'Ну что, Иван, начнём?'],
    ['Иван', 'Иван, расскажи про релиз.'],
    ['Иван', 'Спасибо, Иван!'],
    ['Иван', 'Хорошо, Иван, давай дальше.'],
    ['Иван', 'Иван, расскажи про релиз, пожалуйста.'],
    ['Иван', 'Иван, расскажи, как прошла встреча.'],
    ['Анна Сергеевна', 'Анна Сергеевна, вы с нами?'],
  ].map(
    ([name = '', text]) =>
      [`called: ${text}`, [name], `1: ${text} | 2: Да | 1: ${text} | 2: Да`, { 2: name }] as const,
  ),
  ...[
    ['Chidi', 'Chidi, he lent it to me.'],
    ['Chidi', 'Chidi, who works at the bank, lent it to me.'],
    ['Chidi', 'So Chidi, my neighbour, lent it to me.'],
    ['Иван', 'Иван, он мне одолжил.'],
    ['Chidi', 'Chidi, from accounting, lent it to me.'],
    ['Иван', 'Иван, говорят, уехал.'],
    ['Иван', 'Иван уехал. Иван вернётся.'],
    ['Иван', 'Я спросил у Ивана, и всё.'],
    ['Иван', 'Были Пётр, Иван, Мария.'],
  ].map(
    ([name = '', text]) =>
      [`talked about: ${text}`, [name], `1: ${text} | 2: Да | 1: ${text} | 2: Да`, {}] as const,
  ),
  [
    'one person called by a full and a first name',
    ['Анна', 'Анна Орлова'],
    '1: Анна Орлова, как? | 2: Да | 1: Анна, а срок? | 2: Да',
    { 2: 'Анна Орлова' },
  ],
])('%s', (_, names, dialogue, expected) => {
  const { assigned } = attributeSpeakerNames(turns(dialogue), names)
  expect(Object.fromEntries(assigned)).toEqual(expected)
})

test('the line for the log holds counts only', () => {
  const dialogue = turns('3: Оля, ну | 1: Саша, как? | 2: Ок | 1: Саша, а срок? | 2: Да')

  expect(describeAttribution(attributeSpeakerNames(dialogue, ['Саша', 'Оля']), 2)).toBe(
    'votes [2/2 1/1] of 2 names; addresses 3 (answered 3), self-intros 0; assigned 1',
  )
})
