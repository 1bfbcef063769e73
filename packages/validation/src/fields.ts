import { ID_MAX } from './limits.ts'
import { text } from './text.ts'

export const id = text(1, ID_MAX)
