/*
 * Installs the fake page for tests and unmounts drawn trees after each.
 */
import { cleanup } from '@testing-library/react'
import { afterEach } from 'vitest'
import '../../../src/renderer/src/i18n/i18n.ts'
import { installFakePage } from './fakePage.ts'

installFakePage()
afterEach(cleanup)
