import type { LaunchOptions } from '@playwright/test';
import { PORTS, PortName } from '../services/ports';
import { chromiumOptions } from './chromium.mjs';

/** Chromium for `chromium.launch()`, in which the app finds the local services at `addresses`. */
export function browserOptions(addresses: Partial<Record<PortName, string>> = {}): LaunchOptions {
  const rules = Object.entries(addresses).map(
    ([name, address]) => `MAP *:${PORTS[name as PortName]} ${new URL(address).host}`,
  );
  const { args, ...options } = chromiumOptions;
  return { ...options, args: [...args, `--host-resolver-rules=${rules.join(', ')}`] };
}
