/*
 * Checks requests to create and change summary templates, with the patch derived from the creation
 * schema so that both keep the same limits.
 */
import { z } from 'zod'
import { id } from '../fields.ts'
import { TEMPLATE_DESC_MAX, TEMPLATE_NAME_MAX, TEMPLATE_STRUCTURE_MAX } from '../limits.ts'
import type { ValidationMessageKey } from '../messages.ts'
import { trimmedText } from '../text.ts'

export const templateCreateSchema = z.object({
  name: trimmedText(1, TEMPLATE_NAME_MAX),
  desc: trimmedText(0, TEMPLATE_DESC_MAX).optional(),
  structure: trimmedText(1, TEMPLATE_STRUCTURE_MAX),
})
export type TemplateCreateRequest = z.output<typeof templateCreateSchema>

/**
 * At least one field must be defined. An empty description counts as a change, because only
 * undefined is passed over.
 */
export const templateUpdateSchema = templateCreateSchema
  .partial()
  .refine(
    (patch) => Object.values(patch).some((value) => value !== undefined),
    'validation.templateAtLeastOneField' satisfies ValidationMessageKey,
  )
export type TemplateUpdateRequest = z.output<typeof templateUpdateSchema>

export const updateTemplateSchema = z.object({ id, patch: templateUpdateSchema })
