import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { type ExtendedFeature, geoBounds, geoMercator, geoPath } from 'd3-geo'
import { feature } from 'topojson-client'

const SIDE = 256

/** The finer atlas is much larger, and shows nothing more from afar. */
const resolutionFor = (zoom: number) => (zoom < 3 ? '110m' : '50m')
const WATER = '#cfe3ee'
const LAND = '#f4f1ea'
const BORDER = '#c9bfae'

interface Country {
  shape: ExtendedFeature
  /** West, south, east, north in degrees; west lies east of east across the date line. */
  bounds: [number, number, number, number]
}

const atlases = new Map<string, Country[]>()

function countries(resolution: string): Country[] {
  const known = atlases.get(resolution)
  if (known) return known
  const path = createRequire(import.meta.url).resolve(`world-atlas/countries-${resolution}.json`)
  const atlas = JSON.parse(readFileSync(path, 'utf8'))
  const { features } = feature(atlas, atlas.objects.countries) as unknown as {
    features: ExtendedFeature[]
  }
  const read = features.map((shape): Country => {
    const [[west, south], [east, north]] = geoBounds(shape)
    return { shape, bounds: [west, south, east, north] }
  })
  atlases.set(resolution, read)
  return read
}

/** A square of the world map as SVG: coasts and borders, which nobody has to be asked for. */
export function drawTile(z: number, x: number, y: number): string {
  const worldSide = SIDE * 2 ** z
  const projection = geoMercator()
    .scale(worldSide / (2 * Math.PI))
    .translate([worldSide / 2 - x * SIDE, worldSide / 2 - y * SIDE])
    .clipExtent([
      [-2, -2],
      [SIDE + 2, SIDE + 2],
    ])
  const path = geoPath(projection).digits(1)
  const [west = -180, north = 90] = projection.invert?.([0, 0]) ?? []
  const [east = 180, south = -90] = projection.invert?.([SIDE, SIDE]) ?? []
  const isNear = ({ bounds: [w, s, e, n] }: Country) =>
    s <= north && n >= south && (w > e || (w <= east && e >= west))
  const shapes = countries(resolutionFor(z))
    .filter((country) => z === 0 || isNear(country))
    .map(({ shape }) => path(shape))
    .filter(Boolean)
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${SIDE}" height="${SIDE}"><rect width="${SIDE}" height="${SIDE}" fill="${WATER}"/><path d="${shapes.join('')}" fill="${LAND}" stroke="${BORDER}" stroke-width=".8" stroke-linejoin="round"/></svg>`
}
