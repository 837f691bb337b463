/** By how many arguments they take at least and at most. */
const FUNCTIONS: Readonly<Record<string, string>> = {
  '0-0': 'FALSE NA NOW PI TODAY TRUE',
  '0-1': 'COLUMN ROW',
  '1-1': `ABS CHAR CLEAN COLUMNS COUNTBLANK DATEVALUE DAY EXP HOUR INT ISBLANK ISERR ISERROR ISLOGICAL ISNA
    ISNUMBER ISTEXT LEN LN LOG10 LOWER MINUTE MONTH N NOT PROPER ROWS SECOND SIGN SQRT T TRIM UPPER VALUE YEAR`,
  '1-2': 'LEFT RIGHT TRUNC WEEKDAY',
  '1-3': 'FIXED',
  '1-255': 'AND AVERAGE CONCAT CONCATENATE COUNT COUNTA MAX MEDIAN MIN OR PRODUCT SUM SUMPRODUCT XOR',
  '2-2': `CEILING COUNTIF DAYS EDATE EOMONTH EXACT FLOOR IFERROR IFNA LARGE MOD MROUND POWER QUOTIENT REPT ROUND
    ROUNDDOWN ROUNDUP SMALL TEXT`,
  '2-3': 'AVERAGEIF FIND IF LOOKUP MATCH NETWORKDAYS RANK SEARCH SUMIF WORKDAY',
  '2-4': 'INDEX',
  '2-255': 'CHOOSE COUNTIFS IFS SUBTOTAL',
  '3-3': 'DATE DATEDIF MID TIME',
  '3-4': 'HLOOKUP SUBSTITUTE VLOOKUP',
  '3-6': 'XLOOKUP',
  '3-255': 'AVERAGEIFS SUMIFS SWITCH TEXTJOIN',
  '4-4': 'REPLACE',
};

const COUNTS = new Map(
  Object.entries(FUNCTIONS).flatMap(([counts, names]) => {
    const [min, max] = counts.split('-').map(Number);
    return names.split(/\s+/).map((name) => [name, { min: min!, max: max! }] as const);
  }),
);

/** Spreadsheet programs call a file damaged in which a function has too few or too many arguments. */
export function takesArguments(name: string, count: number): boolean {
  const counts = COUNTS.get(name);
  return !counts || (count >= counts.min && count <= counts.max);
}
