// The one way to the person's browser and mail program. Where neither opens, shell/UnopenedAddress.svelte shows the
// address, and whoever asked goes on waiting: the person may open it elsewhere. An address can hold a code that signs
// somebody in, so it goes onto the screen only, never into a log.
import { call, listen } from "./bridge";
import { codeOf } from "./failure";

export const unopened = $state({ address: "" });

let wanted = "";

/** Answers whether it opened. */
export async function openAddress(address: string): Promise<boolean> {
  unopened.address = "";
  wanted = address;
  try {
    await call("open_url", { url: address });
    return true;
  } catch (failure) {
    // A slow computer takes seconds to find no browser.
    if (wanted === address && codeOf(failure) !== "address.wrong") unopened.address = address;
    return false;
  }
}

// Links on pages are pressed without anybody asking here.
export const openPressedLinks = () => listen("link-pressed", ({ payload }) => void openAddress(payload));

// For whoever has got what they opened it for, or waits for it no longer.
export function forgetAddress() {
  wanted = unopened.address = "";
}
