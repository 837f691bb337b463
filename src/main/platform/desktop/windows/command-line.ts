/** Programs as the system starts them: each part in double quotes where it has blanks. */
export function commandLine(parts: readonly string[]): string {
  return parts.map((part) => (/\s/.test(part) ? `"${part}"` : part)).join(' ');
}

/** No path of Windows holds a double quote. */
export function splitCommandLine(text: string): string[] {
  return Array.from(text.matchAll(/"([^"]*)"|\S+/g), ([part, quoted]) => quoted ?? part);
}
