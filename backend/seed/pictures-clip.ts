/*
 * Builds one frame of a looping kite scene as a string of SVG markup, laid out for 720 by 960. The
 * parts are joined from back to front, since later markup paints over earlier, and all movement is
 * worked out from `time`.
 */
import { at, cloud } from '../../scripts/assets/scenery'
import { canvas, disc, lights, line, many, person, random, shuffle } from './pictures-parts'
import { kite } from './pictures-things'

export const clipSize = { width: 720, height: 960 }

const { hills, sky } = canvas(clipSize.width, clipSize.height)

/** A windy afternoon; `time` runs from 0 to 1, where all stands again as in the beginning. */
export function drawClip(time: number) {
  // Whole `rounds` make the values at 0 and 1 equal; a fraction would make the loop jump. `late`
  // shifts the start: sway(24, 1, 0.3) gives about 22.8 at both ends.
  const sway = (reach: number, rounds = 1, late = 0) => reach * Math.sin((time * rounds + late) * 2 * Math.PI)
  // The string comes first, so the kite covers its end. `hand` must fit a person below: 264 868
  // lies 34 right of and 54 above 230 922.
  const flying = (x: number, y: number, size: number, turn: number, hand: [number, number], shapes: string) =>
    line(
      `M${hand.join(' ')}Q${(hand[0] + x) / 2 + sway(26)} ${(hand[1] + y) / 2 + 70} ${x} ${y}`,
      '#fff',
      3,
    ) + at(x, y, size, shapes, turn)

  // Has to precede the random() calls below: the flowers are placed anew in every frame and can
  // only stay put if the sequence restarts here.
  shuffle('clip')
  return (
    sky(lights.day, '112 116 46') +
    cloud(520 + sway(26), 150, 1.7, '#fff', 0.8) +
    cloud(190 - sway(18), 330, 1.3, '#fff', 0.75) +
    cloud(600 + sway(14), 470, 1, '#fff', 0.7) +
    at(
      -80 + time * 880,
      260 - time * 90,
      1,
      line(`M-30 ${-8 + sway(9, 8)}Q-14 -22 0 0Q14 -22 30 ${-8 + sway(9, 8)}`, '#fff', 7),
    ) +
    hills(742, 26, ['#a6e0b8', '#6cc39a']) +
    hills(842, 16, ['#6cc78e', '#38a37c']) +
    many(26, () =>
      disc(random() * 720, 872 + random() * 88, 3 + random() * 4, random() < 0.5 ? '#fff' : '#ffd36e'),
    ) +
    flying(
      214 + sway(24, 1, 0.3),
      250 + sway(20, 2, 0.1),
      0.85,
      -16 + sway(9, 1, 0.2),
      [391, 886],
      kite(['#ffd36e', '#f5ac3d'], '#7fd8c4'),
    ) +
    flying(
      500 + sway(34),
      300 + sway(26, 2),
      1.25,
      20 + sway(11, 1, 0.1),
      [264, 868],
      kite(['#ff8f7c', '#f2685f'], '#ffd07a'),
    ) +
    at(230, 922, 1.12, person({ top: '#ffffff', legs: '#5c86c9' }), sway(2)) +
    at(416, 926, 0.84, person({ top: '#ff9d86', legs: '#ffd07a', hair: '#4a342e' }), sway(4, 2))
  )
}
