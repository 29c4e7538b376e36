/**
 * Shifts a position in degrees by the GCJ-02 offset. Polynomials and sine waves give the offset in
 * metres, which the ellipsoid's radii at that latitude turn back into degrees.
 */
const RADIUS = 6_378_137
const ECCENTRICITY = 0.006693421622965943
const { PI, abs, cos, sin, sqrt } = Math

/** Sine terms of the GCJ-02 formula. */
const waves = (value: number, amplitude: number): number =>
  ((20 * sin(value * PI) + 40 * sin((value * PI) / 3)) * 2) / 3 +
  ((amplitude * sin((value * PI) / 12) + 2 * amplitude * sin((value * PI) / 30)) * 2) / 3

/** Converts a phone's position to the system of Chinese maps. Positions outside China don't change. */
export function wgs84ToGcj02(lng: number, lat: number): { lat: number; lng: number } {
  // The negated range also returns NaN unchanged; the limits themselves count as outside.
  if (!(lng > 73.66 && lng < 135.05 && lat > 3.86 && lat < 53.55)) return { lat, lng }
  // The polynomials are centred on 105° E, 35° N: 116.4, 39.9 gives x = 11.4, y = 4.9.
  const [x, y] = [lng - 105, lat - 35]
  const ripples = ((20 * sin(6 * x * PI) + 20 * sin(2 * x * PI)) * 2) / 3
  const north =
    -100 + 2 * x + 3 * y + 0.2 * y * y + 0.1 * x * y + 0.2 * sqrt(abs(x)) + ripples + waves(y, 160)
  const east = 300 + x + 2 * y + 0.1 * x * x + 0.1 * x * y + 0.1 * sqrt(abs(x)) + ripples + waves(x, 150)
  const angle = (lat * PI) / 180
  const bend = 1 - ECCENTRICITY * sin(angle) ** 2
  return {
    lat: lat + (north * 180) / (((RADIUS * (1 - ECCENTRICITY)) / (bend * sqrt(bend))) * PI),
    lng: lng + (east * 180) / ((RADIUS / sqrt(bend)) * cos(angle) * PI),
  }
}
