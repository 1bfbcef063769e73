import { en } from './en/index.ts'
import { ru } from './ru/index.ts'

/** Every text of the application, by language and namespace. The Russian keys are the typed ones. */
export const catalogs = { ru, en }
