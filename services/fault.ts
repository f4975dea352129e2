/** One thing that a test lets go wrong. */
export interface Fault {
  /** Meets the requests whose address contains this text; all of them when absent. */
  path?: string;
  /** How many requests it meets before it is over; no end when absent. */
  times?: number;
  /** Milliseconds that the request waits. */
  delay?: number;
  /** Answered in place of the service: 500 for trouble, 403 for a refused country. */
  status?: number;
  /** A wrong answer: a text as it stands, anything else as JSON. */
  body?: unknown;
  /** The service does its work first, and only its answer gets lost. */
  afterWork?: boolean;
  /** The answer comes at once, and the service does its work so many milliseconds later. */
  workDelay?: number;
  /** The process dies in the middle of its next write. */
  dieInWrite?: boolean;
}
