let heldAt = Infinity;

/**
 * Lets prices, fees and news stand still from now on, or go on. Tests compare what they got at different
 * times, and have to pass on any day.
 */
export function holdMarket(isHeld = true): void {
  heldAt = isHeld ? Date.now() : Infinity;
}

/** When the market stopped. Infinite as long as it moves. */
export function endOfMarket(): number {
  return heldAt;
}
