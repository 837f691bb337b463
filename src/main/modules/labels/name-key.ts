/** Names of one owner are unique under this key. It is stored, so it can never change. */
export function nameKey(name: string): string {
  return name.normalize('NFC').toLowerCase();
}
