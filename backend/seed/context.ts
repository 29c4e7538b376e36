export interface SeedContext {
  /** Addresses of stored objects begin with it. */
  webOrigin: string
  /** Unix seconds: the seed's dates lie around it. */
  now: number
}
