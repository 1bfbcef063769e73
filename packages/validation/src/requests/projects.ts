/*
 * Checks project requests: one bare name, or two for a rename.
 */
import { z } from 'zod'
import { projectName } from '../fields.ts'

export const createProjectSchema = projectName
export const deleteProjectSchema = projectName
export const renameProjectSchema = z.object({ oldName: projectName, newName: projectName })
