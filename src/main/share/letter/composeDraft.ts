/*
 * Builds the letter as a list of blocks, each carrying its HTML and its plain text side by side,
 * and joins each form separately at the end. Fixed wording comes from `translate`, and plain
 * strings are escaped as they enter the HTML, while the summary goes through its own two
 * renderers. The subject is returned apart from the letter, and repeated inside it only when a
 * header is asked for.
 */
import type { Locale } from '../../../shared/locale.ts'
import { translate } from '../../texts/translator.ts'
import { EMAIL_P_STYLE, markdownToEmailHtml } from './summaryHtml.ts'
import { markdownToPlainText } from './summaryText.ts'
import { buildSubject, cleanTitle } from './title.ts'
import { formatShareWhen, type PlannedWindow } from './when.ts'

/**
 * The font names stay unquoted because the value is put into a double-quoted attribute as it is.
 */
const EMAIL_WRAPPER_STYLE =
  'font-family:-apple-system,BlinkMacSystemFont,Segoe UI,Roboto,Helvetica,Arial,sans-serif;font-size:14px;line-height:1.5;color:#1f1f1f'
const EMAIL_HEADING_STYLE = 'margin:20px 0 2px;font-size:18px;font-weight:700;line-height:1.3'
const EMAIL_DATE_STYLE = 'margin:0 0 16px;font-size:13px;color:#6b6b6b'
const EMAIL_DIVIDER_STYLE = 'border:0;border-top:1px solid #dddddd;margin:20px 0 12px'
const EMAIL_BRAND_STYLE = 'margin:0;font-size:12px;color:#8a8a8a'

export interface ComposeDraftInput {
  title: string
  /**
   * Dates the subject in every case, but the line under the heading only when `planned` is absent.
   */
  startedAt: Date
  planned?: PlannedWindow
  locale: Locale
  recipients: string[]
  summaryMd?: string
  /**
   * Adds only the sentence about the attached file; the file itself is made elsewhere.
   */
  includeTranscript: boolean
  /** For a letter that no link opens: it begins with its recipients and its subject. */
  withHeader: boolean
}

/** A letter, or a piece of one, in both forms. */
export interface Letter {
  html: string
  text: string
}

/**
 * The subject is plain text, so whoever puts it into HTML or a link must encode it.
 */
interface ShareDraft extends Letter {
  subject: string
}

const ENTITIES: Record<string, string> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
  "'": '&#39;',
}

/**
 * One pass over the text, so the `&` of an entity just written is not escaped again.
 */
const escapeHtml = (value: string) => value.replace(/[&<>"']/g, (sign) => ENTITIES[sign] ?? sign)

/**
 * Lines of one call stay together in the text, with a single line break between them; separate
 * blocks get an empty line.
 */
function paragraphs(...lines: string[]): Letter {
  return {
    html: lines.map((line) => `<p style="${EMAIL_P_STYLE}">${escapeHtml(line)}</p>`).join('\n'),
    text: lines.join('\n'),
  }
}

/** The look is given twice, since some mail editors drop CSS on paste but keep these tags. */
function headline({ title, startedAt, planned, locale }: ComposeDraftInput): Letter {
  const clean = cleanTitle(title)
  const heading = translate(locale, clean ? 'shareHeading' : 'shareHeadingUntitled', {
    title: clean,
  })
  const date = formatShareWhen(startedAt, planned, locale)
  return {
    html: [
      `<p style="${EMAIL_HEADING_STYLE}"><b><font size="4">${escapeHtml(heading)}</font></b></p>`,
      `<p style="${EMAIL_DATE_STYLE}"><font color="#6b6b6b">${escapeHtml(date)}</font></p>`,
    ].join('\n'),
    text: `${heading}\n${date}`,
  }
}

/**
 * The Markdown must not be escaped here: the renderer does that, and escaping first would show
 * entities to the reader.
 */
function summary(markdown: string): Letter {
  return { html: markdownToEmailHtml(markdown).trim(), text: markdownToPlainText(markdown) }
}

/** The empty paragraph leaves the editor's cursor on a line of its own. */
function footer(line: string): Letter {
  return {
    html: [
      `<hr style="${EMAIL_DIVIDER_STYLE}">`,
      `<p style="${EMAIL_BRAND_STYLE}"><font size="2" color="#8a8a8a">${escapeHtml(line)}</font></p>`,
      '<p><br></p>',
    ].join('\n'),
    text: line,
  }
}

export function composeDraft(input: ComposeDraftInput): ShareDraft {
  const { title, startedAt, locale, recipients, includeTranscript, withHeader } = input
  const { summaryMd = '' } = input
  const subject = buildSubject(title, startedAt, locale)
  const header = paragraphs(
    translate(locale, 'shareHeaderTo', { to: recipients.join(', ') }),
    translate(locale, 'shareHeaderSubject', { subject }),
  )

  // The order here is the order in the letter. A block that is not wanted is `false` and is
  // filtered out before either form is read.
  const blocks = [
    withHeader && header,
    paragraphs(translate(locale, 'shareGreeting')),
    paragraphs(translate(locale, 'shareIntro')),
    headline(input),
    summaryMd.trim() !== '' && summary(summaryMd),
    includeTranscript && paragraphs(translate(locale, 'shareTranscriptLine')),
    footer(translate(locale, 'shareBrandLine')),
  ].filter((block) => block !== false)
  // Emptiness is judged for each form on its own. A summary of just `>` has no text, and without
  // this filter it would leave a double gap between its neighbours.
  const inForm = (form: keyof Letter) => blocks.map((block) => block[form]).filter(Boolean)

  return {
    subject,
    html: `<div style="${EMAIL_WRAPPER_STYLE}">${inForm('html').join('\n')}</div>`,
    text: `${inForm('text').join('\n\n')}\n\n`,
  }
}
