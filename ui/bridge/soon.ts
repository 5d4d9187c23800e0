// Calls commands of the core that are being built beside the pages. It goes when the last of them is there.
import { call, listen } from "./bridge";

export const callSoon = call as unknown as (name: string, args?: object) => Promise<any>;
export const listenSoon = listen as unknown as (
  name: string,
  handler: (event: { payload: any }) => unknown,
) => Promise<() => void>;
