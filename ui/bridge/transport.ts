// How the bridge reaches the core. Both ways carry JSON text, and the core's side is told here:
//
// In the program's window (src/shell/):
//   The page posts {id, command, args} to the script message handler "quorva"; args is JSON text.
//   The shell calls window.quorvaReceive(messages) with the text of a list of messages.
//
// In a browser (quorva-host --http, opened as /?token=…, /spotlight?token=… or /info?token=…):
//   The page opens the event stream GET /events?token=…&page=ID, where ID is a random text of its own. The host
//   knows the page from the moment when it sends the stream's headers.
//   A call is POST /call?token=…&page=ID with the line {"id":"…","command":"…","args":{…}}; the host takes it at
//   once. The answer comes as a message of the stream, like everything else. So a call that takes long holds up
//   no other: a browser opens only six connections to one host.
//   The token guards these two addresses; the page's own files need none.
//
// A message is {"id":"…","result":…}, {"id":"…","error":…} or {"event":"…","payload":…}. No two calls ever have
// the same id, so that a page that was loaded again never takes an answer to the one before it.

import type { PhraseCode, SaidPhrase } from "../generated/commands";

// Beside an error stand the code and the facts of its phrase, if it has one.
type Refusal = { error: unknown; code?: PhraseCode; facts?: SaidPhrase["facts"]; isLost?: true };
type Answer = { result: unknown } | Refusal;
export type Receive = (event: string, payload: unknown) => void;

export interface Transport {
  call(command: string, args: object): Promise<Answer>;
  ready(): Promise<void>; // Events arrive from now on.
}

interface MessageHandler {
  postMessage(message: { id: string; command: string; args: string }): void;
}

declare global {
  interface Window {
    webkit?: { messageHandlers?: { quorva?: MessageHandler } };
    quorvaReceive?: (messages: string) => void;
  }
}

export function connect(receive: Receive): Transport {
  const handler = window.webkit?.messageHandlers?.quorva;
  return handler ? throughWebView(handler, receive) : throughHttp(receive);
}

type Message = { event: string; payload: unknown } | ({ id: string } & Answer);

// Brings each answer to its call, and all else to `receive`.
class Inbox {
  private readonly waiting = new Map<string, (answer: Answer) => void>();
  constructor(private readonly receive: Receive) {}

  answerTo(id: string): Promise<Answer> {
    return new Promise((resolve) => this.waiting.set(id, resolve));
  }

  take(message: Message) {
    if ("event" in message) return this.receive(message.event, message.payload);
    this.waiting.get(message.id)?.(message);
    this.waiting.delete(message.id);
  }

  // What nobody will answer any more.
  giveUp(): () => void {
    const lost = [...this.waiting.values()];
    this.waiting.clear();
    return () =>
      lost.forEach((resolve) => resolve({ error: "The connection to Quorva was lost.", isLost: true }));
  }
}

function throughWebView(handler: MessageHandler, receive: Receive): Transport {
  const inbox = new Inbox(receive);
  window.quorvaReceive = (messages) => {
    for (const message of JSON.parse(messages) as Message[]) inbox.take(message);
  };
  return {
    call(command, args) {
      const id = crypto.randomUUID();
      const answer = inbox.answerTo(id);
      handler.postMessage({ id, command, args: JSON.stringify(args) });
      return answer;
    },
    ready: () => Promise.resolve(),
  };
}

// A page that somebody leaves or loads again loses its stream before it ends. What it was doing has not failed: the
// next page goes on with it, and must not find an error that this one has written down at the last moment.
const kLeavingTakes = 1000; // Milliseconds.

function throughHttp(receive: Receive): Transport {
  const query = new URLSearchParams({ token: pageToken(), page: crypto.randomUUID() });
  const stream = new EventSource(`/events?${query}`);
  const inbox = new Inbox(receive);

  stream.onmessage = ({ data }: MessageEvent<string>) => inbox.take(JSON.parse(data) as Message);
  stream.addEventListener("error", () => setTimeout(inbox.giveUp(), kLeavingTakes));

  const ready = () =>
    new Promise<void>((resolve, reject) => {
      const refuse = () => setTimeout(() => reject(new Error("Quorva does not answer.")), kLeavingTakes);
      if (stream.readyState === EventSource.OPEN) return resolve();
      if (stream.readyState === EventSource.CLOSED) return void refuse();
      stream.addEventListener("open", () => resolve(), { once: true });
      stream.addEventListener("error", refuse, { once: true });
    });

  return {
    ready,
    async call(command, args) {
      await ready();
      const id = crypto.randomUUID();
      const answer = inbox.answerTo(id);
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
