// For an answer that has just come, perhaps below the window's edge: <div {@attach reveal}>
export const reveal = (element: HTMLElement) => element.scrollIntoView({ block: "nearest" });
