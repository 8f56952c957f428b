import { connect, createServer, type AddressInfo, type Socket } from 'node:net'

/** A line between browser and back end that can get worse. */
export async function startLine(origin: string) {
  const open = new Set<Socket>()
  let isInTunnel = false
  const server = createServer((near) => {
    open.add(near.on('error', () => {}).on('close', () => open.delete(near)))
    if (isInTunnel) return
    const far = connect(Number(new URL(origin).port), '127.0.0.1')
    near.pipe(far).pipe(near)
    for (const [end, other] of [
      [near, far],
      [far, near],
    ] as const) {
      end.on('error', () => other.destroy())
      end.on('close', () => other.destroy())
    }
  })
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  const disconnect = () => open.forEach((near) => near.destroy())
  return {
    origin: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    /** What is connected stays so, and carries nothing more, also after the tunnel. */
    enterTunnel() {
      isInTunnel = true
      for (const near of open) near.unpipe().pause()
    },
    leaveTunnel: () => void (isInTunnel = false),
    /** As when the app ends. */
    disconnect,
    stop() {
      server.close()
      disconnect()
    },
  }
}
