/** Where the app and the scripts look for the local services. */
export const PORTS = {
  /** Answers `/health`, and what scripts ask of the services. */
  control: 3230,
  wallet: 3232,
  walletSecond: 2053,
  /** Also named "localhost" and "test.localhost", the latter for payments on the test networks. */
  payments: 3234,
  exchange: 3235,
  swaps: 3236,
};

export type PortName = keyof typeof PORTS;

/** For tests: the system gives each service a port of its own. */
export const FREE_PORTS: Record<PortName, number> = {
  control: 0,
  wallet: 0,
  walletSecond: 0,
  payments: 0,
  exchange: 0,
  swaps: 0,
};
