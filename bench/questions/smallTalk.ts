/**
 * Supplies the filler speech of the made-up meetings, in Russian and in English. The project's
 * language picks the set, and `talk` mixes its ready phrases with sentences that `tell` joins from
 * a deed, a thing and a circumstance. The language key also goes to `toLocaleDateString` for the
 * month's name, so it has to be a valid language tag. Word lists are cut at a comma and a space,
 * so an item can't contain that pair. Changing the length of a list changes which items the same
 * seed picks.
 */
const list = (items: string) => items.split(', ')

/** What is said in any meeting, whatever it is about. */
export const SMALL_TALK = {
  ru: {
    // Shared by the project's meetings, whatever their dates, so a title can't tell two of them
    // apart.
    title: (project: string) => `${project}: планёрка`,
    phrases: [
      'Всем привет, меня слышно?',
      'Да, слышно хорошо.',
      'Подождём ещё минуту, кто-то подключается.',
      'Погода сегодня ужасная, еле доехала.',
      'Ладно, давайте начнём.',
      'Коллеги, по повестке: статус, сроки, бюджет, разное.',
      'Я не очень понял, повтори, пожалуйста.',
      'Хорошо, договорились.',
      'Это мы уже обсуждали на прошлой неделе.',
      'Давайте вернёмся к этому в следующий раз.',
      'Запиши, пожалуйста, чтобы не забыть.',
      'У меня всё, кто следующий?',
      'Сроки пока держим.',
      'Кто возьмёт эту задачу?',
      'Возьму я, сделаю к пятнице.',
      'Надо принять решение сегодня, тянуть нельзя.',
      'Что нового за неделю?',
      'Из новостей почти ничего.',
      'Спасибо, всем хорошего дня.',
      'Вчера я этим занималась весь вечер.',
      'Мне кажется, так будет проще для всех.',
      'Я согласен, но надо ещё раз посчитать.',
      'Сколько это стоит, кто-нибудь знает?',
      'Отправлю письмо после встречи.',
    ],
    /** What recurs in the first meeting of each month about the one before. */
    monthly: (month: string) => [
      `Отчёт за ${month} ушёл в бухгалтерию, вопросов не было.`,
      `Акты за ${month} я подписала, сканы в папке.`,
      `За ${month} мы потратили чуть меньше, чем думали.`,
    ],
    deeds: list(
      'проверили, нашли, потеряли, перенесли, отложили, открыли, исправили, показали, принесли, забрали, сравнили, обновили',
    ),
    things: list(
      'окно, письмо, схему, ключ, шкаф, лампу, экран, адрес, папку, макет, коробку, ссылку, провод, доску, краску, полку',
    ),
    circumstances: list(
      'со второго раза, но не до конца, как просили, раньше срока, у входа, по телефону, после обеда, и ждут ответа',
    ),
    // Joins the parts as they stand, so the deeds need the past plural and the things the
    // accusative: «проверили схему после обеда.»
    tell: (deed: string, thing: string, circumstance: string) =>
      `${deed} ${thing} ${circumstance}.`,
  },
  en: {
    title: (project: string) => `${project} weekly`,
    phrases: [
      'Hi everyone, can you hear me?',
      'Yes, loud and clear.',
      "Let's wait one more minute.",
      'The weather is awful today.',
      'Okay, shall we start?',
      'Agenda: status, timeline, budget, anything else.',
      'Sorry, could you repeat that?',
      'Sounds good to me.',
      'We talked about this last week.',
      "Let's come back to it next time.",
      'Please write that down.',
      "That's all from me, who is next?",
      'Who can take this task?',
      "I'll take it and finish by Friday.",
      'We need a decision today.',
      'Any news since last week?',
      'Not much news from my side.',
      'Thanks, have a great day.',
      'I spent all of yesterday on this.',
      'How much does that cost?',
      'I will send an email after the meeting.',
    ],
    // Takes the month's name as `monthBefore` spells it: the first meeting in December can get
    // "The November report went to accounting, no questions so far." One of the three is drawn and
    // opens an extra turn.
    monthly: (month: string) => [
      `The ${month} report went to accounting, no questions so far.`,
      `Our hours for ${month} are in the sheet.`,
      `We spent a bit less in ${month} than planned.`,
    ],
    deeds: list(
      'checked, found, lost, moved, postponed, opened, fixed, showed, brought, collected, compared, updated',
    ),
    things: list(
      'window, letter, drawing, key, cupboard, lamp, screen, address, folder, box, table, cable, board, paint, shelf, lock',
    ),
    circumstances: list(
      'on the second try, but not completely, as you asked, ahead of time, at the entrance, on the phone, after lunch',
    ),
    // Supplies the subject and the article, so the things are listed as singular nouns without
    // one: "We fixed the lamp after lunch."
    tell: (deed: string, thing: string, circumstance: string) =>
      `We ${deed} the ${thing} ${circumstance}.`,
  },
}
