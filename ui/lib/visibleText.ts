// Text from outside, safe to draw: a character that would hide something or turn the text round ("gpj.exe") shows as
// "�". Line breaks and tabs stay.
export function visible(text: string): string {
  return text.replace(/\r\n/g, "\n").replace(/(?![\n\t])[\p{Cc}\p{Bidi_Control}]/gu, "\uFFFD");
}
