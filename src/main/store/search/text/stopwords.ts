/**
 * Gathers the function words of both languages into one set, in which line breaks, order and
 * repeats make no difference. Words are looked up before they are stemmed, so each form needs its
 * own entry. The same set filters texts as they are indexed, so a changed list affects only rows
 * written afterwards.
 */
const RUSSIAN = `
  в во на с со по для из за от до к ко о об обо при под над без через перед после между вокруг
  около вместо против про из-за из-под
  и а но или да же ни то либо что чтобы если как когда пока хотя зато однако притом причём
  я ты он она оно мы вы они это все всё тот та те мой твой его её наш ваш их себя себе
  не бы ли вот ведь уже ещё даже именно просто только тоже также очень более менее лишь хоть пусть
  быть есть был была было были будет будут нет
  кто кого кому кем чего чему чем чём какой какая какое какие какого какую каком каким каких
  меня мне мной тебя тебе ему ей им него неё нему ней ним них нас нам нами вас вам вами
  где зачем почему куда откуда сколько здесь там тут сейчас тогда потом сначала
  этот этой этого этом этим эта эти который которая которое которые которого которой`

/**
 * The tokenizer splits at apostrophes: "it's" gives "it", which is listed, and "s", which is
 * dropped as a single character.
 */
const ENGLISH = `
  the a an of to in for on at by is it as be or and not this that with from are was were has have
  had will would could should may can do did we i you he she they us our its
  what who whom whose which how when where why much many about does been if but so than then
  there here now me my your his her him them their these those no all into up out too also just any`

/** Lower-case function words that are neither indexed as stems nor searched for. */
export const STOPWORDS: ReadonlySet<string> = new Set(`${RUSSIAN} ${ENGLISH}`.trim().split(/\s+/))
