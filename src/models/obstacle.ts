/**
 * Keeps the app from starting until people do something about it. Its message tells them what, and is
 * marked by `translatable`.
 */
export class Obstacle extends Error {}
