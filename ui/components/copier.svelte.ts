// A button's way to the clipboard. For two seconds afterwards it can say that the text is copied.

const kShownFor = 2_000; // ms

export class Copier {
  hasCopied = $state(false);
  #timer: ReturnType<typeof setTimeout> | undefined;

  // Answers whether it worked.
  async copy(text: string): Promise<boolean> {
    try {
      await navigator.clipboard.writeText(text);
    } catch (failure) {
      console.warn("[clipboard] nothing was copied:", failure);
      return false;
    }
    this.hasCopied = true;
    clearTimeout(this.#timer);
    this.#timer = setTimeout(() => (this.hasCopied = false), kShownFor);
    return true;
  }
}
