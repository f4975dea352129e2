import { UnsettledPayment } from '../../models/unsettled-payment';

/**
 * Does a step of a payment. When that fails, the work may be done all the same: its answer got lost, or
 * another velker was faster. `find` then asks for the result, and gives nothing if there is none. If it
 * can't ask either, nobody knows.
 * @param doubt tells the user what may have happened.
 */
export async function doOrFind<Result>(
  step: () => Promise<Result>,
  find: (error: unknown) => Promise<Result | undefined>,
  doubt: string,
): Promise<Result> {
  try {
    return await step();
  } catch (error) {
    const found = await find(error).catch(() => {
      throw new UnsettledPayment(doubt, { cause: error });
    });
    if (found === undefined) throw error;
    return found;
  }
}
