/**
 * Answers a place search from a fixed list, without any network. A question and the names are
 * brought to the same plain form, the list is filtered by the words, and the first matches are
 * returned in both languages. Only the English hours are stored; the Chinese ones are made from
 * them for each answer. Latitudes south of the equator and longitudes west of Greenwich are
 * negative, as for Sydney (-33.8568) and New York (-73.9632).
 */
type Place = readonly [english: string, chinese: string, lat: number, lon: number, hours: string]

/** What the sample map finds. Hours as most of the year. */
const PLACES: readonly Place[] = [
  ['Louvre, Paris', '巴黎卢浮宫', 48.8606, 2.3376, 'Wed–Mon 9:00–18:00'],
  ['Eiffel Tower, Paris', '巴黎埃菲尔铁塔', 48.8584, 2.2945, 'Daily 9:30–23:45'],
  ['British Museum, London', '伦敦大英博物馆', 51.5194, -0.127, 'Daily 10:00–17:00'],
  ['Kew Gardens, London', '伦敦邱园', 51.4787, -0.2956, 'Daily 10:00–18:00'],
  ['Prado, Madrid', '马德里普拉多博物馆', 40.4138, -3.6921, 'Daily 10:00–20:00'],
  ['Sagrada Família, Barcelona', '巴塞罗那圣家堂', 41.4036, 2.1744, 'Daily 9:00–18:00'],
  ['Colosseum, Rome', '罗马斗兽场', 41.8902, 12.4922, 'Daily 8:30–19:15'],
  ['Uffizi, Florence', '佛罗伦萨乌菲兹美术馆', 43.7687, 11.2559, 'Tue–Sun 8:15–18:30'],
  ['Acropolis, Athens', '雅典卫城', 37.9715, 23.7257, 'Daily 8:00–20:00'],
  ['Museum Island, Berlin', '柏林博物馆岛', 52.5169, 13.4019, 'Tue–Sun 10:00–18:00'],
  ['Neuschwanstein Castle, Schwangau', '新天鹅堡', 47.5576, 10.7498, 'Daily 9:00–18:00'],
  ['Schönbrunn, Vienna', '维也纳美泉宫', 48.1845, 16.3122, 'Daily 8:30–17:30'],
  ['Rijksmuseum, Amsterdam', '阿姆斯特丹国立博物馆', 52.36, 4.8852, 'Daily 9:00–17:00'],
  ['Jungfraujoch, Grindelwald', '少女峰', 46.5472, 7.9854, 'Daily 8:00–16:00'],
  ['Vasa Museum, Stockholm', '斯德哥尔摩瓦萨博物馆', 59.328, 18.0914, 'Daily 10:00–17:00'],
  ['Hagia Sophia, Istanbul', '伊斯坦布尔圣索菲亚', 41.0086, 28.9802, 'Daily 9:00–19:30'],
  ['Pyramids of Giza, Cairo', '开罗吉萨金字塔', 29.9792, 31.1342, 'Daily 8:00–17:00'],
  ['Table Mountain, Cape Town', '开普敦桌山', -33.9628, 18.4098, 'Daily 8:30–18:00'],
  ['Taj Mahal, Agra', '阿格拉泰姬陵', 27.1751, 78.0421, 'Sat–Thu 6:00–18:30'],
  ['Grand Palace, Bangkok', '曼谷大皇宫', 13.75, 100.4913, 'Daily 8:30–15:30'],
  ['Gardens by the Bay, Singapore', '新加坡滨海湾花园', 1.2816, 103.8636, 'Daily 9:00–21:00'],
  ['Forbidden City, Beijing', '北京故宫', 39.9163, 116.3972, 'Tue–Sun 8:30–17:00'],
  ['Great Wall at Mutianyu, Beijing', '北京慕田峪长城', 40.4319, 116.5704, 'Daily 7:30–18:00'],
  ['The Bund, Shanghai', '上海外滩', 31.24, 121.4903, 'Always open'],
  ['Shanghai Museum, Shanghai', '上海博物馆', 31.2304, 121.4737, 'Tue–Sun 9:00–17:00'],
  ['West Lake, Hangzhou', '杭州西湖', 30.2431, 120.1509, 'Always open'],
  ['Terracotta Army, Xi’an', '西安兵马俑', 34.3841, 109.2785, 'Daily 8:30–18:00'],
  ['Victoria Peak, Hong Kong', '香港太平山顶', 22.2759, 114.1455, 'Daily 7:30–23:00'],
  ['Fushimi Inari, Kyoto', '京都伏见稻荷大社', 34.9671, 135.7727, 'Always open'],
  ['Sensō-ji, Tokyo', '东京浅草寺', 35.7148, 139.7967, 'Daily 6:00–17:00'],
  ['Gyeongbokgung, Seoul', '首尔景福宫', 37.5796, 126.977, 'Wed–Mon 9:00–18:00'],
  ['Opera House, Sydney', '悉尼歌剧院', -33.8568, 151.2153, 'Daily 9:00–17:00'],
  ['Metropolitan Museum, New York', '纽约大都会博物馆', 40.7794, -73.9632, 'Thu–Tue 10:00–17:00'],
  ['Golden Gate Bridge, San Francisco', '旧金山金门大桥', 37.8199, -122.4783, 'Always open'],
  [
    'Museum of Anthropology, Mexico City',
    '墨西哥城人类学博物馆',
    19.426,
    -99.1863,
    'Tue–Sun 9:00–18:00',
  ],
  ['Machu Picchu, Cusco', '马丘比丘', -13.1631, -72.545, 'Daily 6:00–17:30'],
  ['Christ the Redeemer, Rio de Janeiro', '里约基督像', -22.9519, -43.2105, 'Daily 8:00–19:00'],
]

/**
 * There is no ranking: where more places match, their order in the list decides which of them are
 * returned.
 */
const FOUND_AT_ONCE = 12

/**
 * The keys must be spelled just as in the hours above, since a word without an entry stays
 * English.
 */
const DAYS: Record<string, string> = {
  Daily: '每天',
  'Always open': '全天开放',
  Mon: '周一',
  Tue: '周二',
  Wed: '周三',
  Thu: '周四',
  Fri: '周五',
  Sat: '周六',
  Sun: '周日',
}
/**
 * `Wed–Mon 9:00–18:00` becomes `周三–周一 9:00–18:00`: digits and dashes never match. `Always open`
 * has to come first in the pattern, or `Always` would match alone and find no entry.
 */
const inChinese = (hours: string) =>
  hours.replace(/Always open|[A-Z][a-z]+/g, (day) => DAYS[day] ?? day)

/**
 * NFD splits a letter from its accent, and the accent is then dropped: `Sensō-ji` becomes
 * `senso-ji`. Question and name must both go through this, or one typed with accents would miss.
 */
const plain = (text: string) => text.normalize('NFD').replace(/\p{M}/gu, '').toLowerCase()

/** Places whose name holds every word of the question. */
export function findPlaces(question: string) {
  // Order doesn't matter, and parts of words count: `london mus` finds the British Museum. Since
  // both names are joined, a question may mix the languages, as in `paris 卢浮宫`. An empty question
  // leaves no words, which every place satisfies, so it returns the first twelve.
  const words = plain(question).split(/\s+/).filter(Boolean)
  return PLACES.filter(([english, chinese]) => {
    const name = plain(`${english} ${chinese}`)
    return words.every((word) => name.includes(word))
  })
    .slice(0, FOUND_AT_ONCE)
    .map(([en, zh, lat, lon, hours]) => ({
      name: { en, zh },
      lat,
      lon,
      hours: { en: hours, zh: inChinese(hours) },
    }))
}
