type HostFunction = (...args: never[]) => unknown

const standIns = new Map<string, HostFunction>()

/**
 * A function of the host that `replaceHost` can swap: callers keep the import, tests change what is behind it.
 * `name` is the module and the function, for example "http.request".
 */
export function seam<F extends HostFunction>(name: string, real: F): F {
  return ((...args: Parameters<F>) => (standIns.get(name) ?? real)(...args)) as F
}

export function setStandIn(name: string, standIn: HostFunction | undefined): HostFunction | undefined {
  const before = standIns.get(name)
  if (standIn) standIns.set(name, standIn)
  else standIns.delete(name)
  return before
}
