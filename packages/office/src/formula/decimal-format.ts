const formats = new Map<string, Intl.NumberFormat>();

interface Digits {
  integers?: number;
  decimals: number;
  maxDecimals?: number;
  isGrouped?: boolean;
}

/** Writes numbers in plain digits, halves rounded away from zero. Each format is made once, as that takes long. */
export function decimalFormat({
  integers = 1,
  decimals,
  maxDecimals = decimals,
  isGrouped = true,
}: Digits): Intl.NumberFormat {
  const key = `${integers} ${decimals} ${maxDecimals} ${isGrouped}`;
  let format = formats.get(key);
  if (!format) {
    format = new Intl.NumberFormat('en-US', {
      minimumIntegerDigits: integers,
      minimumFractionDigits: decimals,
      maximumFractionDigits: maxDecimals,
      useGrouping: isGrouped,
    });
    formats.set(key, format);
  }
  return format;
}
