// How the bridge reaches the core. Both ways carry JSON text, and the core's side is told here:
//
// In the program's window (src/shell/):
//   The page posts {command, args} to the script message handler "quorva"; args is JSON text. The reply is the
//   text {"result":…} or {"error":…}.
//   For each event the shell calls window.quorvaReceive(event, payload) with two texts; payload is JSON.
//
// In a browser (quorva-host --http, opened as /?token=…, /spotlight?token=… or /info?token=…):
//   The page opens the event stream GET /events?token=…&page=ID, where ID is a random text of its own. The host
//   knows the page from the moment when it sends the stream's headers.
//   A call is POST /call?token=…&page=ID with the line {"id":1,"command":"…","args":{…}}; the host takes it at
//   once. The answer comes as a message of the stream, like everything else: {"id":1,"result":…},
//   {"id":1,"error":…} or {"event":"…","payload":…}. So a call that takes long holds up no other: a browser opens
//   only six connections to one host.
//   The token guards these two addresses; the page's own files need none.

export type Answer = { result: unknown } | { error: unknown };
export type Receive = (event: string, payload: unknown) => void;

export interface Transport {
  call(command: string, args: object): Promise<Answer>;
  ready(): Promise<void>; // Events arrive from now on.
}

interface MessageHandler {
  postMessage(message: { command: string; args: string }): Promise<string>;
}

declare global {
  interface Window {
    webkit?: { messageHandlers?: { quorva?: MessageHandler } };
    quorvaReceive?: (event: string, payload: string) => void;
  }
}

export function connect(receive: Receive): Transport {
  const handler = window.webkit?.messageHandlers?.quorva;
  return handler ? throughWebView(handler, receive) : throughHttp(receive);
}

function throughWebView(handler: MessageHandler, receive: Receive): Transport {
  window.quorvaReceive = (event, payload) => receive(event, JSON.parse(payload));
  return {
    call: async (command, args) =>
      JSON.parse(await handler.postMessage({ command, args: JSON.stringify(args) })) as Answer,
    ready: () => Promise.resolve(),
  };
}

function throughHttp(receive: Receive): Transport {
  const query = new URLSearchParams({ token: pageToken(), page: crypto.randomUUID() });
  const stream = new EventSource(`/events?${query}`);
  const waiting = new Map<number, (answer: Answer) => void>();
  let lastId = 0;

  stream.onmessage = ({ data }: MessageEvent<string>) => {
    const message = JSON.parse(data) as { event: string; payload: unknown } | ({ id: number } & Answer);
    if ("event" in message) return receive(message.event, message.payload);
    waiting.get(message.id)?.(message);
    waiting.delete(message.id);
  };
  stream.addEventListener("error", () => {
    for (const answer of waiting.values()) answer({ error: "The connection to Quorva was lost." });
    waiting.clear();
  });

  const ready = () =>
    new Promise<void>((resolve, reject) => {
      const refuse = () => reject(new Error("Quorva does not answer."));
      if (stream.readyState === EventSource.OPEN) return resolve();
      if (stream.readyState === EventSource.CLOSED) return refuse();
      stream.addEventListener("open", () => resolve(), { once: true });
      stream.addEventListener("error", refuse, { once: true });
    });

  return {
    ready,
    async call(command, args) {
      await ready();
      const id = ++lastId;
      const answer = new Promise<Answer>((resolve) => waiting.set(id, resolve));
      const sent = await fetch(`/call?${query}`, {
        method: "POST",
        body: JSON.stringify({ id, command, args }),
      });
      if (!sent.ok) throw new Error(`Quorva refused the call (${sent.status}).`);
      return answer;
    },
  };
}

// Navigation drops the token from the address; it is kept so that the page can be loaded again.
function pageToken(): string {
  const token = new URLSearchParams(location.search).get("token") ?? sessionStorage.getItem("token") ?? "";
  sessionStorage.setItem("token", token);
  return token;
}
