import type { AddressProvider } from '../../providers/address/address.provider';

/** Refuses what no wallet of the app can pay to. */
export class AddressValidator {
  constructor(private readonly addresses: AddressProvider) {}

  isValid({ value }: { value: string }): { 'Invalid Address': true } | null {
    return this.addresses.isValid(value) ? null : { 'Invalid Address': true };
  }
}
