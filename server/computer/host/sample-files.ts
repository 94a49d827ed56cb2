import { strToU8, zipSync } from 'fflate'

interface Sample {
  content: string
  encoding: 'utf8' | 'base64'
}

const text = (content: string): Sample => ({ content, encoding: 'utf8' })

/** Says nowhere how its letters are written: only a reader that assumes UTF-8 shows them. */
const CHINESE_PAGE = `<!doctype html>
<html lang="zh">
<title>周末菜单</title>
<style>body { font: 17px/1.7 system-ui; max-width: 32em; margin: 2em auto; padding: 0 1em }</style>
<h1>周末菜单</h1>
<ul><li>周六：番茄牛腩</li><li>周日：清蒸鲈鱼</li></ul>
</html>
`

const COUNTER_PAGE = `<!doctype html>
<html lang="en">
<meta charset="utf-8">
<title>Cups of tea</title>
<body style="display: grid; place-items: center; min-height: 90vh; font: 20px system-ui">
<button style="padding: 1em 2em; font: inherit"></button>
<script>
  const button = document.querySelector('button')
  const show = () => { button.textContent = (localStorage.getItem('cups') || 0) + ' cups of tea' }
  button.onclick = () => { localStorage.setItem('cups', 1 + Number(localStorage.getItem('cups'))); show() }
  show()
</script>
`

const DRAWING = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 320 200">
  <rect width="320" height="200" fill="#eef3ee"/>
  <circle cx="90" cy="70" r="26" fill="#f3b562"/>
  <path d="M0 200 110 92l70 60 54-46 86 94z" fill="#3d5a50"/>
</svg>
`

/** A chart with six bars. */
const PICTURE =
  'iVBORw0KGgoAAAANSUhEUgAAAPAAAACMCAIAAADN17N/AAAB9ElEQVR42u3SsQnAMAxFQW+UNTxCau+YmVyHQGqXgVRuhJE5eAtI/8p7d2mbihcIaAloCWgJaAEtAS0BLQEtAS2gJaAloCWgJaAFtAS0BLQEtAS0/h31jAtoAQ20gAZaQAtooAU00AIaaAENNNBAC2igBTTQAhpoAQ000EALaKAFNNACGmgBLaCBFtBAC2igBTTQAlpAAy2ggdbXc7W4gBbQQAtooAU00EADDTTQQAtooAU00EADDTTQQAMNNNACGmgBDTTQQAMNNNBAA70WdOi9QAMNtIAGWkADDTTQQAMNtIAGWkADLaCBBhroxKBXDQw00EADDTTQQAMNNNBAAw000EADDTTQQAMNNNBAAw000EADDTTQQAMNNNBAAw000EADDbSBsw8MNNBAAw000EAb2L1AG9i9QAMNNNBAAw000EAb2L1AG9i9QAMNNNBAAw000EAb2L1AG9i986AN7F6gDexeoA3sXqAN7F6ggQbawO4F2sDuBdrA7gXawO4F2r1AG9i9QBvYvUAb2L1AG9i9QLsXaAO7F2gDuxdoA7sXaAMDbWD3Am1g9wJtYPcCbWD3Am1goA3sXqAN7F6gDexeoA3sXqANDLSB3Qu0gd0LtIHdC7SB3Qs00EAb2L1AG9i9QBvYvUAb2L1AAw20gd2b694BgAN/yYnXmZ0AAAAASUVORK5CYII='

const XML = '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>'
const OFFICE = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships'
const SHEETS = `xmlns:a="http://schemas.openxmlformats.org/drawingml/2006/main" xmlns:r="${OFFICE}" xmlns:p="http://schemas.openxmlformats.org/presentationml/2006/main"`
const GROUP =
  '<p:nvGrpSpPr><p:cNvPr id="1" name=""/><p:cNvGrpSpPr/><p:nvPr/></p:nvGrpSpPr><p:grpSpPr/>'

const relations = (targets: Record<string, string>) =>
  `${XML}<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships">${Object.entries(
    targets,
  )
    .map(
      ([target, type], index) =>
        `<Relationship Id="rId${index + 1}" Type="${OFFICE}/${type}" Target="${target}"/>`,
    )
    .join('')}</Relationships>`

/** One slide with a title: as little as programs for slides accept. */
function slides(title: string): string {
  const part = (name: string, type: string) =>
    `<Override PartName="/ppt/${name}.xml" ContentType="application/vnd.openxmlformats-officedocument.presentationml.${type}+xml"/>`
  const fill = '<a:solidFill><a:schemeClr val="phClr"/></a:solidFill>'
  const line = `<a:ln>${fill}</a:ln>`
  const effect = '<a:effectStyle><a:effectLst/></a:effectStyle>'
  const font = '<a:latin typeface="Arial"/><a:ea typeface=""/><a:cs typeface=""/>'
  const colours = ['dk1', 'lt1', 'dk2', 'lt2', 'accent1', 'accent2', 'accent3', 'accent4']
    .concat('accent5', 'accent6', 'hlink', 'folHlink')
    .map(
      (name, index) =>
        `<a:${name}><a:srgbClr val="${index % 2 ? 'FFFFFF' : '2F4858'}"/></a:${name}>`,
    )
    .join('')
  const files = {
    '[Content_Types].xml': `${XML}<Types xmlns="http://schemas.openxmlformats.org/package/2006/content-types"><Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/><Default Extension="xml" ContentType="application/xml"/>${part('presentation', 'presentation.main')}${part('slides/slide1', 'slide')}${part('slideLayouts/slideLayout1', 'slideLayout')}${part('slideMasters/slideMaster1', 'slideMaster')}<Override PartName="/ppt/theme/theme1.xml" ContentType="application/vnd.openxmlformats-officedocument.theme+xml"/></Types>`,
    '_rels/.rels': relations({ 'ppt/presentation.xml': 'officeDocument' }),
    'ppt/presentation.xml': `${XML}<p:presentation ${SHEETS}><p:sldMasterIdLst><p:sldMasterId id="2147483648" r:id="rId1"/></p:sldMasterIdLst><p:sldIdLst><p:sldId id="256" r:id="rId2"/></p:sldIdLst><p:sldSz cx="12192000" cy="6858000"/><p:notesSz cx="6858000" cy="9144000"/></p:presentation>`,
    'ppt/_rels/presentation.xml.rels': relations({
      'slideMasters/slideMaster1.xml': 'slideMaster',
      'slides/slide1.xml': 'slide',
    }),
    'ppt/slides/slide1.xml': `${XML}<p:sld ${SHEETS}><p:cSld><p:spTree>${GROUP}<p:sp><p:nvSpPr><p:cNvPr id="2" name="Title"/><p:cNvSpPr/><p:nvPr/></p:nvSpPr><p:spPr><a:xfrm><a:off x="838200" y="2400000"/><a:ext cx="10515600" cy="1600000"/></a:xfrm><a:prstGeom prst="rect"><a:avLst/></a:prstGeom></p:spPr><p:txBody><a:bodyPr/><a:p><a:r><a:rPr sz="4400"/><a:t>${title}</a:t></a:r></a:p></p:txBody></p:sp></p:spTree></p:cSld></p:sld>`,
    'ppt/slides/_rels/slide1.xml.rels': relations({
      '../slideLayouts/slideLayout1.xml': 'slideLayout',
    }),
    'ppt/slideLayouts/slideLayout1.xml': `${XML}<p:sldLayout ${SHEETS}><p:cSld><p:spTree>${GROUP}</p:spTree></p:cSld></p:sldLayout>`,
    'ppt/slideLayouts/_rels/slideLayout1.xml.rels': relations({
      '../slideMasters/slideMaster1.xml': 'slideMaster',
    }),
    'ppt/slideMasters/slideMaster1.xml': `${XML}<p:sldMaster ${SHEETS}><p:cSld><p:spTree>${GROUP}</p:spTree></p:cSld><p:clrMap bg1="lt1" tx1="dk1" bg2="lt2" tx2="dk2" accent1="accent1" accent2="accent2" accent3="accent3" accent4="accent4" accent5="accent5" accent6="accent6" hlink="hlink" folHlink="folHlink"/><p:sldLayoutIdLst><p:sldLayoutId id="2147483649" r:id="rId1"/></p:sldLayoutIdLst></p:sldMaster>`,
    'ppt/slideMasters/_rels/slideMaster1.xml.rels': relations({
      '../slideLayouts/slideLayout1.xml': 'slideLayout',
      '../theme/theme1.xml': 'theme',
    }),
    'ppt/theme/theme1.xml': `${XML}<a:theme ${SHEETS} name="Plain"><a:themeElements><a:clrScheme name="Plain">${colours}</a:clrScheme><a:fontScheme name="Plain"><a:majorFont>${font}</a:majorFont><a:minorFont>${font}</a:minorFont></a:fontScheme><a:fmtScheme name="Plain"><a:fillStyleLst>${fill.repeat(3)}</a:fillStyleLst><a:lnStyleLst>${line.repeat(3)}</a:lnStyleLst><a:effectStyleLst>${effect.repeat(3)}</a:effectStyleLst><a:bgFillStyleLst>${fill.repeat(3)}</a:bgFillStyleLst></a:fmtScheme></a:themeElements></a:theme>`,
  }
  const packed = Object.fromEntries(
    Object.entries(files).map(([name, content]) => [name, strToU8(content)]),
  )
  return Buffer.from(zipSync(packed)).toString('base64')
}

/** One of each kind of file that a phone shows in its own way. */
export const SAMPLE_FILES: Record<string, Sample> = {
  'menu.html': text(CHINESE_PAGE),
  'tea/counter.html': text(COUNTER_PAGE),
  'hills.svg': text(DRAWING),
  'chart.png': { content: PICTURE, encoding: 'base64' },
  'notes.txt': text('Bring the umbrella.\nThe 8:40 train has a dining car.\n'),
  'plan.pptx': { content: slides('Three days in the hills'), encoding: 'base64' },
}
