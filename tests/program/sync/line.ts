// The line between one device and the service, on which a test lets things go wrong.
import { once } from "node:events";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { buffer } from "node:stream/consumers";
import { onTestFinished } from "vitest";
import type { SharedService } from "../sharedService";

// Gets each call of a sync. `deliver` hands it to the service; whoever answers false hangs up on the device.
export type Fate = (deliver: () => Promise<void>) => Promise<boolean>;

export const arrives: Fate = (deliver) => deliver().then(() => true);
export const isOffline: Fate = async () => false;
export const losesAnswer: Fate = (deliver) => deliver().then(() => false);

export async function startLine(service: SharedService) {
  const line = { address: "", fate: arrives };
  const server = createServer(async (request, response) => {
    const { host: _, connection: __, ...headers } = request.headers as Record<string, string>;
    try {
      const bytes = new Uint8Array(await buffer(request));
      let answer!: Response;
      const deliver = async () => {
        const body = bytes.length > 0 ? bytes : null;
        answer = await service.fetch(request.url!, { method: request.method!, headers, body });
      };
      if (!(await (request.url!.includes("/sync/") ? line.fate : arrives)(deliver)))
        return response.destroy();
      response.writeHead(answer.status, Object.fromEntries(answer.headers)).end(await answer.text());
    } catch {
      response.destroy(); // The service is down, or the device has gone.
    }
  });
  await once(server.listen(0, "127.0.0.1"), "listening");
  onTestFinished(() => void server.close());
  line.address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  return line;
}
