/** A text as searches compare it: in lower case, and with «е» for «ё», as most people type. */
export const foldLetters = (text: string) => text.toLowerCase().replaceAll('ё', 'е')
