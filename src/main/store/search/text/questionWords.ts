import { contentStems, tokenize } from './tokenize.ts'

const stemsOf = (words: string): ReadonlySet<string> => new Set(contentStems(tokenize(words)))

/** Stems of words that only say how one asks. «Встреча» would also find each «До следующей встречи!» */
export const ASKING = stemsOf(`
  можно привет здравствуйте пожалуйста подскажи напомни расскажи напиши составь сделай подведи
  говорил говорили сказал сказала сказали сказано рассказал рассказали обсуждали обсудили
  встреча созвон звонок разговор раз проект итоги саммари
  случилось нового последний прошлый следующий такой такая такое

  hi hello please tell told talk say said discuss write summarize summary recap
  meeting call time project happen new last latest next`)

/** Stems of words that are looked for, but name nothing by themselves: «Что решили?» */
export const VAGUE = stemsOf('новости решил решили решено договорились news decide agree')
