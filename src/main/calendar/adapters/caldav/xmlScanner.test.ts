/*
 * Pins down what the XML scanner finds, skips and decodes, with tables of small inputs and one run
 * over random text.
 */
import fc from 'fast-check'
import { expect, test } from 'vitest'
import { decodeXmlEntities, extractTagContents, extractTags } from './xmlScanner.ts'

// With `:t`, the 62-letter prefix makes a name of 64 characters, the longest that is read. One
// letter more and the tag is skipped.
test.each([
  ['<a:t>A &amp; B</b:t><t x="1">plain</t><z:t/>', ['A & B', 'plain', '']],
  ['<d:ts>x</d:ts><d:T>x</d:T><d:t\n>y</d:t>', ['y']],
  ['<t>\n<![CDATA[a<b&amp;]]> </t>', ['a<b&amp;']],
  ['<a:t><a:t>in</a:t>out</a:t>', ['<a:t>in']],
  [`<${'p'.repeat(62)}:t/><${'p'.repeat(63)}:t/>`, ['']],
  ['<t>1</t><t>never closed', ['1']],
  ['<t>1</t><t>2</t><t>3</t><t>4</t>', ['1', '2', '3']],
])('finds up to three elements "t" in %j', (xml, contents) => {
  expect(extractTagContents(xml, 't', 3)).toEqual(contents)
})

// `#000000065` stays as text because a reference may hold at most nine characters.
test.each([
  ['&lt;&gt;&quot;&apos;&#65;&#x41;&#X1F600;', '<>"\'AA😀'],
  ['&amp;lt; & &lt;', '&lt; & <'],
  ['&#0; &#; &#x110000; &nbsp; &#000000065;', '&#0; &#; &#x110000; &nbsp; &#000000065;'],
])('decodes %s', (text, decoded) => {
  expect(decodeXmlEntities(text)).toBe(decoded)
})

test('no input makes it fail', () => {
  // Joining fragments at random yields half-open tags and broken references.
  const pieces = '< > </ /> t a:t & &# x ; D800 FFFFFF - <![CDATA[ ]]> <t> </t>'.split(' ')
  const xml = fc.array(fc.oneof(fc.constantFrom(...pieces), fc.string()), { size: 'medium' })
  const property = fc.property(xml, (parts) => extractTags(parts.join(''), 't', 2).length <= 2)
  fc.assert(property, { numRuns: 1000 })
})
