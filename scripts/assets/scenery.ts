/** A soft round light. */
export function glow(x: number, y: number, radius: number, colour: string, opacity = 1) {
  const id = `glow${colour.slice(1)}`
  const stops = [1, 0.82, 0.5, 0.2, 0.05, 0].map(
    (alpha, i) => `<stop offset="${i / 5}" stop-color="${colour}" stop-opacity="${alpha}"/>`,
  )
  return (
    `<radialGradient id="${id}">${stops.join('')}</radialGradient>` +
    `<circle cx="${x}" cy="${y}" r="${radius}" fill="url(#${id})" fill-opacity="${opacity}"/>`
  )
}

/** A small star with four points. */
export function glint(x: number, y: number, size: number, colour = '#fff', opacity = 1) {
  const s = size
  const waist = size * 0.16
  return (
    `<path d="M${x} ${y - s}Q${x + waist} ${y - waist} ${x + s} ${y}Q${x + waist} ${y + waist} ${x} ${y + s}` +
    `Q${x - waist} ${y + waist} ${x - s} ${y}Q${x - waist} ${y - waist} ${x} ${y - s}Z" fill="${colour}" fill-opacity="${opacity}"/>`
  )
}

/** A cloud with a flat bottom at x y, 120 wide at scale 1. */
export function cloud(x: number, y: number, scale: number, colour = '#fff', opacity = 1) {
  return (
    `<path transform="translate(${x} ${y}) scale(${scale})" fill="${colour}" fill-opacity="${opacity}" ` +
    `d="M-44 0A16 16 0 0 1 -43 -32A27 27 0 0 1 5 -44A20 20 0 0 1 34 -30A15.5 15.5 0 0 1 44 0Z"/>`
  )
}

/** A heart centred at x y, `size` wide. */
export function heart(x: number, y: number, size: number, colour: string, opacity = 1) {
  return (
    `<path transform="translate(${x} ${y}) scale(${size / 40})" fill="${colour}" fill-opacity="${opacity}" ` +
    `d="M0 17C-8 11 -20 3 -20 -7C-20 -14 -15 -18 -10 -18C-5 -18 -2 -15 0 -12C2 -15 5 -18 10 -18C15 -18 20 -14 20 -7C20 3 8 11 0 17Z"/>`
  )
}

/** A soft shadow. The shape sets its colour. Light comes from the top left. */
export function shadow(shape: string, blur = 9, [x, y] = [4, 12]) {
  return (
    `<filter id="soft${blur}" x="-30%" y="-30%" width="160%" height="160%"><feGaussianBlur stdDeviation="${blur}"/></filter>` +
    `<g filter="url(#soft${blur})" transform="translate(${x} ${y})">${shape}</g>`
  )
}

export function at(x: number, y: number, scale: number, shapes: string, turn = 0) {
  return `<g transform="translate(${x} ${y}) rotate(${turn}) scale(${scale})">${shapes}</g>`
}

/** Fades shapes out towards the bottom of the picture, or towards the top if `from` is larger than `to`. */
export function fadeOut(shapes: string, [from, to]: [number, number], height: number) {
  return (
    `<linearGradient id="fade" gradientUnits="userSpaceOnUse" x1="0" y1="${from}" x2="0" y2="${to}">` +
    `<stop offset="0" stop-color="#fff"/><stop offset=".35" stop-color="#fff" stop-opacity=".8"/><stop offset=".7" stop-color="#fff" stop-opacity=".28"/><stop offset="1" stop-color="#fff" stop-opacity="0"/></linearGradient>` +
    `<mask id="faded" maskUnits="userSpaceOnUse" x="0" y="0" width="750" height="${height}">` +
    `<rect width="750" height="${height}" fill="url(#fade)"/></mask><g mask="url(#faded)">${shapes}</g>`
  )
}
