/** Works out a typed calculation: "2+3*4" is 14. One that makes no sense is worth 0. */
export function evaluate(text: string): number {
  const parts = text.split(/([-+*/])/).map((part) => part.trim());
  const areNumbers = parts.every((part, i) => i % 2 || /^(\d+\.?\d*|\.\d+)$/.test(part));
  if (!areNumbers) return 0;

  let sum = 0;
  // Waits for the next sign, as products come before sums.
  let term = Number(parts[0]);
  for (let i = 1; i < parts.length; i += 2) {
    const number = Number(parts[i + 1]);
    if (parts[i] === '*') term *= number;
    else if (parts[i] === '/') term /= number;
    else {
      sum += term;
      term = parts[i] === '+' ? number : -number;
    }
  }
  const result = sum + term;
  return Number.isFinite(result) ? result : 0; // Something was divided by 0.
}
