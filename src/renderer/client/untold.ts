/*
 * Merges the warnings of several saved files into one, leaving out files whose whole content the
 * preview has shown.
 */
import type { FileWarnings } from '@qor/office/page-model';

const detailsOf = ({ warningPlaces, unfilledMarks }: FileWarnings) =>
  JSON.stringify([warningPlaces, unfilledMarks]);

/** What saved files lack, each thing once; undefined when that is nothing, or what the preview `seen` has told already. */
export function untold(files: readonly FileWarnings[], seen?: FileWarnings): FileWarnings | undefined {
  // The codes may be a subset of those seen, but places and marks must match exactly, as JSON
  // text.
  const isTold = (file: FileWarnings) =>
    seen !== undefined &&
    file.warnings.every((code) => seen.warnings.includes(code)) &&
    detailsOf(file) === detailsOf(seen);
  // A file is dropped or kept whole: one new detail brings its familiar warnings along.
  const news = files.filter((file) => !isTold(file));
  const warnings = [...new Set(news.flatMap((file) => file.warnings))];
  const unfilledMarks = [...new Set(news.flatMap((file) => file.unfilledMarks ?? []))];
  if (warnings.length + unfilledMarks.length === 0) return undefined;
  const placed = warnings.map((code) => {
    const places = news.flatMap(({ warningPlaces }) => warningPlaces?.[code] ?? []);
    return [code, [...new Set(places)]] as const;
  });
  // Codes without places get no key here, but stay in `warnings`.
  const warningPlaces = Object.fromEntries(placed.filter(([, places]) => places.length > 0));
  return { warnings, warningPlaces, unfilledMarks };
}
