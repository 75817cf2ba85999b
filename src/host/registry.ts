/** What elements on the app's pages offer under their id, for example a map its centre. */
export function registry<Offer>() {
  const offers = new Map<string, Offer>()
  return {
    find: (id: string): Offer | undefined => offers.get(id),
    /** The result takes it back. The newest wins: the same page may lie in the stack twice. */
    register(id: string, offer: Offer): () => void {
      offers.set(id, offer)
      return () => {
        if (offers.get(id) === offer) offers.delete(id)
      }
    },
  }
}
