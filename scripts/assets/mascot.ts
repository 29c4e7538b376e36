/*
 * Builds a dragon as SVG text from fixed shapes, with a mood that selects the eyes and the mouth.
 * The sitting figure is painted from back to front and ends with the same head that can also be
 * drawn alone. Symmetric parts are written for one side of x 0 and mirrored. The results are bare
 * elements that refer to gradients by id, so whoever uses them has to put the shared fills into
 * the same SVG.
 */
import { linearGradient, palette, radialGradient } from './drawing.ts'

/**
 * A new mood needs its own entry in eyes, while the mouth falls back to the smile for anything but
 * asleep.
 */
export type Mood = 'awake' | 'happy' | 'asleep'

const deep = '#0b7f6b'
const pupil = '#143a3d'

/** Gradients for the dragon. Every drawing with a dragon must include them once. */
export const dragonFills =
  radialGradient('dragon', ['#a9f7e4', '#3fdcbd', palette.accent, '#10b596'], [0.32, 0.2, 0.95]) +
  linearGradient('horn', ['#ffe2ad', palette.amber]) +
  linearGradient('belly', ['#fffdf3', '#d9f8ee'], [0, 0, 0, 1])

/**
 * Called once per eye instead of being mirrored, so the highlights sit on the same side of both
 * eyes, as from one light.
 */
const eyes: Record<Mood, (x: number) => string> = {
  awake: (x) =>
    `<ellipse cx="${x}" cy="-2" rx="7.6" ry="9.8" fill="${pupil}"/>` +
    `<circle cx="${x - 2.4}" cy="-6" r="3.1" fill="#fff"/><circle cx="${x + 2.6}" cy="2.6" r="1.4" fill="#fff" opacity=".8"/>`,
  // As y grows downwards, the middle of this curve at 0.5 * 1 + 0.5 * -11 = -5 lies above its ends
  // and the eye arches. The sleeping eye sags to 2.5, below its ends at -2.
  happy: (x) => eyeLine(`M${x - 8} 1Q${x} -11 ${x + 8} 1`),
  asleep: (x) => eyeLine(`M${x - 8} -2Q${x} 7 ${x + 8} -2`),
}

function eyeLine(path: string) {
  return `<path d="${path}" fill="none" stroke="${pupil}" stroke-width="4" stroke-linecap="round"/>`
}

/** Draws a shape and its mirror image. */
function pair(half: string) {
  // Mirrors at x 0, so the half must be drawn relative to the middle of the dragon.
  return `${half}<g transform="scale(-1 1)">${half}</g>`
}

/** The head, centred at 0 0: 110 wide without ears, from -66 to 45 high. */
export function dragonHead(mood: Mood = 'awake') {
  // Ears and horns come first so that the face covers their inner ends; the features follow on top
  // of it.
  return (
    pair(
      `<path d="M-46 -18C-56 -34 -70 -38 -82 -34C-77 -28 -77 -22 -80 -16C-73 -15 -70 -10 -71 -3C-64 -4 -56 0 -48 6Z" fill="#14bd9c"/>` +
        `<path d="M-50 -10C-58 -20 -65 -25 -73 -28M-51 -5C-58 -11 -63 -13 -70 -14" fill="none" stroke="#8df2da" stroke-width="3.2" stroke-linecap="round"/>` +
        `<path d="M-35 -28C-43 -44 -42 -60 -34 -65C-23 -62 -15 -53 -14 -40Z" fill="url(#horn)"/>`,
    ) +
    `<path d="M-12 -40C-14 -53 -6 -56 1 -66C6 -56 15 -53 12 -40Z" fill="#ffd08a"/>` +
    `<path d="M0 -46C36 -46 55 -25 55 3C55 33 30 45 0 45C-30 45 -55 33 -55 3C-55 -25 -36 -46 0 -46Z" fill="url(#dragon)"/>` +
    `<ellipse cx="-26" cy="-29" rx="13" ry="6" fill="#fff" opacity=".4" transform="rotate(-30 -26 -29)"/>` +
    `<path d="M0 11C13 11 23 16 23 25C23 35 12 39.5 0 39.5C-12 39.5 -23 35 -23 25C-23 16 -13 11 0 11Z" fill="url(#belly)"/>` +
    pair(
      `<ellipse cx="-6" cy="17.5" rx="2" ry="1.6" fill="${deep}" opacity=".6"/>` +
        `<ellipse cx="-38" cy="14" rx="7.5" ry="5" fill="#ffb9a8" opacity=".85"/>`,
    ) +
    eyes[mood](-25) +
    eyes[mood](25) +
    `<path d="${mood === 'asleep' ? 'M-5 27Q0 30 5 27' : 'M-8 25Q0 34 8 25'}" fill="none" stroke="${deep}" stroke-width="3.4" stroke-linecap="round"/>`
  )
}

/** The sitting dragon: its head at 0 0, its feet at 112. */
export function dragon(mood: Mood = 'awake') {
  // The body starts at y 30 and the head reaches down to 45, so the head has to come after it to
  // cover the join.
  return (
    `<path d="M20 100C54 108 80 98 78 76" fill="none" stroke="#14bd9c" stroke-width="15" stroke-linecap="round"/>` +
    `<path d="M78 82C63 71 66 58 78 50C90 58 93 71 78 82Z" fill="url(#horn)"/>` +
    pair(
      `<path d="M-32 60C-46 40 -68 38 -80 50C-73 53 -71 58 -72 64C-63 62 -58 66 -57 73C-50 71 -42 73 -36 77Z" fill="#a8efff"/>` +
        `<path d="M-38 62C-50 50 -62 47 -72 50" fill="none" stroke="#fff" stroke-width="3" stroke-linecap="round" opacity=".8"/>`,
    ) +
    `<path d="M0 30C32 30 48 54 48 78C48 101 28 110 0 110C-28 110 -48 101 -48 78C-48 54 -32 30 0 30Z" fill="url(#dragon)"/>` +
    `<path d="M0 44C21 44 31 62 31 80C31 97 19 105 0 105C-19 105 -31 97 -31 80C-31 62 -21 44 0 44Z" fill="url(#belly)"/>` +
    `<path d="M-20 72Q0 79 20 72M-22 87Q0 94 22 87" fill="none" stroke="#b5ecdd" stroke-width="3" stroke-linecap="round"/>` +
    pair(
      `<path d="M-38 56C-50 62 -50 78 -40 80C-31 82 -27 74 -28 66Z" fill="#2bd3b3"/>` +
        `<path d="M-43 102C-43 90 -14 89 -13 102C-12 114 -43 114 -43 102Z" fill="#2bd3b3"/>`,
    ) +
    dragonHead(mood)
  )
}
