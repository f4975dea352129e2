/** What is left of a time: "04:07". Long ones count on: "125:00". */
export function timeLeft(seconds: number): string {
  return [Math.floor(seconds / 60), seconds % 60]
    .map((count) => String(count).padStart(2, '0'))
    .join(':');
}
