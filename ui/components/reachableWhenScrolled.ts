// Lets the keyboard scroll what doesn't fit: <div {@attach reachableWhenScrolled}>
export function reachableWhenScrolled(content: HTMLElement) {
  const sizes = new ResizeObserver(() => {
    if (content.scrollHeight > content.clientHeight) content.tabIndex = 0;
    else content.removeAttribute("tabindex");
  });
  sizes.observe(content);
  return () => sizes.disconnect();
}
