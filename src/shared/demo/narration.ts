// What the demo recording says and what the guide shows meanwhile. After a change to a text or
// a time, run `npm run demo:audio` to speak the recording anew.

/** The coach target name that a control carries. */
export type NarrationRingTarget = 'tab-transcript' | 'tab-summary' | 'projects' | 'import'

/** The guided sequences that the narration can start. */
export type NarrationChain = 'agent' | 'record' | 'calendar' | 'support'

export type NarrationHint =
  { kind: 'ring'; target: NarrationRingTarget } | { kind: 'chain'; chain: NarrationChain }

export interface NarrationCue {
  /** Where the paragraph starts in the recording. */
  startSec: number
  /** When the speaker names the control that the hint points at. */
  hintSec?: number
  hint?: NarrationHint
}

export const DEMO_PARAGRAPHS: readonly { tc: string; text: string }[] = [
  {
    tc: '00:00',
    text: 'Привет! Я создатель и разработчик Кело. Сейчас покажу тебе главные возможности и несколько полезных мелочей. Если хочешь разобраться самостоятельно, эту запись можно пропустить.',
  },
  {
    tc: '00:14',
    text: 'Открой вкладку «Транскрипт»: здесь всё, что я говорю. Твои встречи тоже станут текстом, разделённым по спикерам.',
  },
  {
    tc: '00:24',
    text: 'Теперь открой «Саммари». Это короткий итог встречи, собранный по шаблону. Для каждой встречи можно выбрать готовый шаблон или создать свой.',
  },
  {
    tc: '00:36',
    text: 'Значок агента открывает окно, где можно задать любой вопрос о встречах. Например, что нового было на дейли или что обсуждали на последнем планировании. Попробуй: спроси у агента, о чём эта встреча.',
  },
  {
    tc: '00:53',
    text: 'Чтобы записать встречу, нажми «Начать запись». Кело запишет и твой голос, и голоса собеседников. В конце нажми «Остановить и расшифровать», и через несколько минут транскрипт будет готов.',
  },
  { tc: '01:09', text: 'С главным всё, теперь о полезных мелочах.' },
  {
    tc: '01:14',
    text: 'Собирай встречи в проекты, и агент ответит только по выбранному.',
  },
  {
    tc: '01:20',
    text: 'Подключи свои календари: все встречи будут в разделе «Календарь».',
  },
  {
    tc: '01:26',
    text: 'Если встреча записана в другой программе, загрузи её кнопкой «Импортировать файл». Подойдут аудио, видео и текст.',
  },
  {
    tc: '01:36',
    text: 'Если что-то не работает, что-то непонятно или у тебя появилась идея, обязательно напиши мне. Для этого есть пункт «Поддержка» в меню аккаунта, слева внизу. А эту встречу можешь удалить, когда она станет не нужна. Хороших тебе встреч!',
  },
]

/** One cue for each paragraph, in the same order. */
export const DEMO_NARRATION_CUES: readonly NarrationCue[] = [
  { startSec: 0 },
  { startSec: 14, hintSec: 15, hint: { kind: 'ring', target: 'tab-transcript' } },
  { startSec: 24, hintSec: 25, hint: { kind: 'ring', target: 'tab-summary' } },
  { startSec: 36, hintSec: 37, hint: { kind: 'chain', chain: 'agent' } },
  { startSec: 53, hintSec: 55, hint: { kind: 'chain', chain: 'record' } },
  { startSec: 69 },
  { startSec: 74, hintSec: 75, hint: { kind: 'ring', target: 'projects' } },
  { startSec: 80, hintSec: 82, hint: { kind: 'chain', chain: 'calendar' } },
  { startSec: 86, hintSec: 91, hint: { kind: 'ring', target: 'import' } },
  { startSec: 96, hintSec: 104, hint: { kind: 'chain', chain: 'support' } },
]
