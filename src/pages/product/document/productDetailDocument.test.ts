/*
 * Tests both kinds of description through the module's public functions. Structured documents are
 * followed from the raw object to the finished segments, and faulty ones to the error handed to
 * the log. HTML is compared after cleaning, and as the plain lines used when cleaning leaves
 * nothing. The build settings and the host are replaced for the whole file, so the log mock is
 * shared by its tests.
 */
import { describe, expect, test, vi } from 'vitest'
import { memoryStorage, replaceHost } from '@/host/testing'
import { isAllowedHttpsUrl, resolveProductDetailDocument, sanitizeProductDetailHtml, toPlainParagraphs } from '.'

// vitest lifts this above the imports, so the modules load with this domain. Pictures from
// cdn.test get the sizing suffix, those from other.test don't.
vi.mock('@/config/buildEnv', () => ({ buildEnv: { cdnDomain: 'cdn.test' } }))
const log = vi.fn()
replaceHost({ storage: memoryStorage(), log: { log } })

const documentOf = (...blocks: unknown[]) => ({ schemaVersion: 1, content: { type: 'doc', content: blocks } })
/**
 * Writes marks even when none are given, so plain words also cover the empty array.
 */
const text = (words: string, ...marks: unknown[]) => ({ type: 'text', text: words, marks })
const paragraph = (...content: unknown[]) => ({ type: 'paragraph', content })
const video = { type: 'video', attrs: { src: 'https://v.test/a.mp4' } }
const image = (src: string, more = {}) => ({ type: 'image', attrs: { src, ...more } })

describe('structured documents', () => {
  test('become markup between the videos', () => {
    const nested = { type: 'orderedList', content: [{ type: 'listItem', content: [paragraph(text('b'))] }] }
    // The order matters: two videos in a row must give two segments with no empty HTML between
    // them, while the blocks on each side are joined into one string.
    const document = documentOf(
      { type: 'heading', attrs: { level: 2, textAlign: 'center' }, content: [text(`a<b & 'c'`)] },
      {
        type: 'bulletList',
        content: [{ type: 'listItem', content: [paragraph(text('a', { type: 'bold' })), nested] }],
      },
      video,
      video,
      { type: 'paragraph', attrs: {}, content: [{ type: 'hardBreak' }] },
      image('HTTPS://cdn.test/a.jpg', { alt: '"x"' }),
      image('https://other.test/b.jpg?a=1&b=2'),
    )
    expect(resolveProductDetailDocument(document)).toEqual({
      status: 'document',
      segments: [
        {
          kind: 'html',
          html:
            '<h2 style="text-align:center">a&lt;b &amp; &#39;c&#39;</h2>' +
            '<ul><li><p><strong>a</strong></p><ol><li><p>b</p></li></ol></li></ul>',
        },
        { kind: 'video', src: 'https://v.test/a.mp4' },
        { kind: 'video', src: 'https://v.test/a.mp4' },
        {
          kind: 'html',
          html:
            '<p><br></p><img src="https://cdn.test/a.jpg?imageView2/2/w/750/q/75" alt="&quot;x&quot;">' +
            '<img src="https://other.test/b.jpg?a=1&amp;b=2">',
        },
      ],
    })
    // Without blocks there is still one segment, with empty HTML, rather than an empty list.
    expect(resolveProductDetailDocument(documentOf())).toMatchObject({ segments: [{ kind: 'html', html: '' }] })
  })

  // Each row holds a document and the path, code and message its error must carry. The rows with
  // and without "x" show that unknown root keys are reported before a wrong content. In the row
  // with two marks the bold one passes, so the path ends in marks[1].
  test.each<[unknown, string, string, string]>([
    [JSON.stringify(documentOf()), '', 'UNSUPPORTED_SCHEMA_VERSION', '不支持的商品详情文档版本：NaN，当前支持版本 1'],
    [{ schemaVersion: 2 }, '', 'UNSUPPORTED_SCHEMA_VERSION', '不支持的商品详情文档版本：2，当前支持版本 1'],
    [{ schemaVersion: 1, content: [], x: 1 }, 'x', 'UNKNOWN_PROPERTY', '文档根存在未知属性键：x'],
    [{ schemaVersion: 1, content: [] }, 'content', 'INVALID_CONTAINER', 'content 必须是 doc 节点对象'],
    [
      documentOf({ type: 'paragraph', attrs: { textAlign: 'justify' } }),
      'content[0].attrs.textAlign',
      'INVALID_ATTR',
      'content[0].attrs.textAlign 非法：只允许 left / center / right，实际为 justify',
    ],
    [documentOf({ type: 'heading' }), 'content[0].attrs', 'INVALID_ATTR', 'content[0].attrs 必须是对象且含 level'],
    [
      documentOf({ type: 'bulletList', content: [] }),
      'content[0].content',
      'INVALID_CONTAINER',
      'content[0].content 必须存在且为非空数组',
    ],
    [
      documentOf({ type: 'bulletList', content: [{ type: 'listItem', content: [video] }] }),
      'content[0].content[0].content[0]',
      'UNKNOWN_NODE',
      'content[0].content[0].content[0] 存在不允许的子节点类型：video（listItem 内只允许 paragraph / bulletList / orderedList）',
    ],
    [
      documentOf(paragraph(), paragraph(text('a', { type: 'bold' }, { type: 'link' }))),
      'content[1].content[0].marks[1]',
      'UNKNOWN_MARK',
      'content[1].content[0].marks[1] 存在未知标记类型：link（只允许 bold）',
    ],
    [
      documentOf(image('http://a.test/x.png')),
      'content[0].attrs.src',
      'INVALID_URL',
      'content[0].attrs.src 非法：必须是协议为 https 且无空白字符的合法 URL：http://a.test/x.png',
    ],
  ])('fail at the first fault: %j', (document, path, code, message) => {
    expect(resolveProductDetailDocument(document)).toEqual({ status: 'error' })
    // The mock is never cleared between rows, so only its latest call is compared.
    expect(log).toHaveBeenLastCalledWith(
      'error',
      '[商品详情] 结构化文档解析失败:',
      expect.objectContaining({ path, code, message }),
    )
  })

  // Neither the host nor the port admits "@", which rules out both forms of login. Brackets and
  // letters beyond ASCII are outside the host's characters too.
  test.each([
    ['https://a.test', true],
    ['HTTPS://a.test:8443/x?y#z', true],
    ['https://', false],
    ['https://a.test/x y', false],
    ['https://login@a.test/', false],
    ['https://a.test:80@b.test/', false],
    ['https://[::1]/x', false],
    ['https://图.test/', false],
  ])('%s as a media address: %s', (url, isAllowed) => expect(isAllowedHttpsUrl(url)).toBe(isAllowed))
})

describe('HTML descriptions', () => {
  // Drops the inline styles, so that the rows state only tags, addresses and words.
  const bare = (html: string) => sanitizeProductDetailHtml(html).replace(/ style="[^"]*"/g, '')

  // Some rows look odd for a reason. Two non-breaking spaces count as nothing visible, hence "".
  // Taking <x> out of "<<x>img" would leave a new tag, so the remaining "<" is escaped. "&#0;" is
  // no character, so it stays text and has its "&" escaped.
  test.each([
    ['<p onclick="x()">好<script>alert(1)</script></p>', '<p>好</p>'],
    ['<DIV><span>面粉</span></div><BR><br/></br>', '面粉<br /><br />'],
    ['<!-- 内部 --><video><p>x</p></video ><b>黄油</b>', '<b>黄油</b>'],
    ['<p>&nbsp;&#160;</p>', ''],
    ['<form>新品</form>', ''],
    ['<img src="javascript:alert(1)"><img src=" data:x ">', ''],
    [
      "<img data-src=a.png SRC='http://cdn.test/a.png?x=1&amp;y=2' onerror=x>",
      '<img src="https://cdn.test/a.png?x=1&amp;y=2&amp;imageView2/2/w/750/q/75" />',
    ],
    ['<img src=/static/a.png>', '<img src="/static/a.png" />'],
    ['<img src="/static/&#0;script">', '<img src="/static/&amp;#0;script" />'],
    ['<<x>img src=x onerror=alert(1)>面粉', '&lt;img src=x onerror=alert(1)>面粉'],
    ['<<div>/p>3 < 5<<i>!--', '&lt;/p>3 < 5<<i>!--'],
  ])('%s is cleaned to %s', (html, cleaned) => expect(bare(html)).toBe(cleaned))

  // a pattern that looks from each opening to the end would take minutes
  test.each(['<!--', '<script>', '<p ', '<a', 'a'])('are read at once, though nothing closes %j', (opening) => {
    // About a million characters whatever the opening: "<script>" is repeated 125,000 times, and
    // the bare "a" makes one endless tag name.
    const html = `<${opening.repeat(1_000_000 / opening.length)}`
    // Type and count are all that is compared, since the point is that both calls return soon.
    expect([typeof sanitizeProductDetailHtml(html), toPlainParagraphs(html).length > 1]).toEqual(['string', false])
  })

  test('fall back to their words', () => {
    // The form's words survive here, as only script and style lose their content. The upper-case
    // </P> breaks the line like <br>, and the paragraph with only &nbsp; is trimmed to nothing and
    // dropped.
    const html =
      '<style>p{}</style><form>5 &lt; 6&nbsp;<br>新品</P><p>&nbsp;</p><script>x</script><!-- <p>旧 --></form>'
    // Entities are decoded after the tags are gone, so the "<" from "&lt;" isn't taken for a tag.
    expect(toPlainParagraphs(html)).toEqual(['5 < 6', '新品'])
  })
})
