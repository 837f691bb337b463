/** How many arguments each function takes, by name. */
const COUNTS: ReadonlyMap<string, readonly [min: number, max: number]> = new Map(
  (
    [
      [0, 0, 'FALSE NA NOW PI TODAY TRUE'],
      [0, 1, 'COLUMN ROW'],
      [1, 1, 'ABS CHAR CLEAN COLUMNS COUNTBLANK DATEVALUE DAY EXP HOUR INT ISBLANK ISERR ISERROR ISLOGICAL ISNA'],
      [1, 1, 'ISNUMBER ISTEXT LEN LN LOG10 LOWER MINUTE MONTH N NOT PROPER ROWS SECOND SIGN SQRT T TRIM UPPER'],
      [1, 1, 'VALUE YEAR'],
      [1, 2, 'LEFT RIGHT TRUNC WEEKDAY'],
      [1, 3, 'FIXED'],
      [1, 255, 'AND AVERAGE CONCAT CONCATENATE COUNT COUNTA MAX MEDIAN MIN OR PRODUCT SUM SUMPRODUCT XOR'],
      [2, 2, 'CEILING COUNTIF DAYS EDATE EOMONTH EXACT FLOOR IFERROR IFNA LARGE MOD MROUND POWER QUOTIENT REPT'],
      [2, 2, 'ROUND ROUNDDOWN ROUNDUP SMALL TEXT'],
      [2, 3, 'AVERAGEIF FIND IF LOOKUP MATCH NETWORKDAYS RANK SEARCH SUMIF WORKDAY'],
      [2, 4, 'INDEX'],
      [2, 255, 'CHOOSE COUNTIFS IFS SUBTOTAL'],
      [3, 3, 'DATE DATEDIF MID TIME'],
      [3, 4, 'HLOOKUP SUBSTITUTE VLOOKUP'],
      [3, 6, 'XLOOKUP'],
      [3, 255, 'AVERAGEIFS SUMIFS SWITCH TEXTJOIN'],
      [4, 4, 'REPLACE'],
    ] as const
  ).flatMap(([min, max, names]) => names.split(' ').map((name) => [name, [min, max] as const] as const)),
);

/** A spreadsheet program calls a file damaged in which a function has too few or too many arguments. */
export function takesArguments(name: string, count: number): boolean {
  const [min, max] = COUNTS.get(name) ?? [0, 255];
  return count >= min && count <= max;
}
