export default ({ is_like = false }: Record<string, unknown>) => ({
  is_like,
  like_count: is_like ? '101' : '100',
})
