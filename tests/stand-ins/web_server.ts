// What the stand-ins for Google and Zotero share: an HTTP server in the test's own process. Trouble comes from
// `meddle`, which stands between each request and its answer:
//
//   google.meddle = (request, answer) => (request.method === "PATCH" ? (answer(), kLost) : answer());
import { once } from "node:events";
import { createServer, type IncomingHttpHeaders } from "node:http";
import type { AddressInfo } from "node:net";
import { text } from "node:stream/consumers";

export type WebRequest = {
  method: string;
  path: string;
  query: URLSearchParams;
  headers: IncomingHttpHeaders;
  body: string;
  time: number;
};
export type WebReply = { status: number; headers?: Record<string, string>; body?: unknown };
export const kLost: WebReply = { status: 0 }; // The connection is reset.

export abstract class WebServer {
  url = "";
  readonly requests: WebRequest[] = [];
  meddle = (_: WebRequest, answer: () => WebReply): WebReply | Promise<WebReply> => answer();

  protected abstract answer(request: WebRequest): WebReply;

  readonly #server = createServer({ noDelay: true }, async (incoming, response) => {
    const { pathname: path, searchParams: query } = new URL(incoming.url!, this.url);
    const sent = await text(incoming).catch(() => undefined);
    if (sent === undefined) return; // The caller left midway.
    const request = {
      method: incoming.method!,
      path,
      query,
      headers: incoming.headers,
      body: sent,
      time: Date.now(),
    };
    this.requests.push(request);
    const { status, headers, body } = await this.meddle(request, () => this.answer(request));
    if (status === kLost.status) return void incoming.socket.resetAndDestroy();
    response.writeHead(status, { "Content-Type": "application/json", ...headers });
    response.end(JSON.stringify(body));
  });

  async listen(): Promise<this> {
    await once(this.#server.listen(0, "127.0.0.1"), "listening");
    this.url = `http://127.0.0.1:${(this.#server.address() as AddressInfo).port}`;
    return this;
  }

  close = () => {
    this.#server.close();
    this.#server.closeAllConnections();
  };
}
