export type { Route } from './routes.ts'
export * from './table.ts'
export type * from './types.ts'
