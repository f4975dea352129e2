import { Injectable, inject, signal } from '@angular/core';
import { withSignalFields } from '../../models/signal-fields';
import { ConfigProvider } from '../config/config.provider';
import { Logger } from '../logger/logger';

export type IntegrationName = 'giftcards' | 'debitcard' | 'coinbase' | 'shapeshift';

/** An outside service that the home screen and the settings offer. */
export interface ServiceInfo {
  name: IntegrationName;
  title: string;
  icon: string;
  logo?: string;
  background?: string;
  /** Where the service can be used. */
  location?: string;
  page?: string;
  /** Whether the user wants it on the home screen. */
  show: boolean;
  /** Whether an account or a card of that service is connected. */
  linked?: boolean;
}

/** The integrations that registered at start, as the build enables them. */
@Injectable({ providedIn: 'root' })
export class HomeIntegrationsProvider {
  private readonly config = inject(ConfigProvider);
  private readonly logger = inject(Logger);
  private readonly services = signal<readonly ServiceInfo[]>([]);
  private readonly exchangeList: readonly IntegrationName[] = ['coinbase', 'shapeshift'];

  constructor() {
    this.logger.debug('HomeIntegrationsProviders initialized');
  }

  /** A name counts once: later entries of that name are ignored. */
  register(serviceInfo: ServiceInfo): void {
    if (this.find(serviceInfo.name)) return;
    this.logger.info(`Adding home Integrations entry:${serviceInfo.name}`);
    const { show, linked } = serviceInfo;
    const entry = withSignalFields(serviceInfo, { show, linked });
    this.services.update((services) => [...services, entry]);
  }

  unregister(name: IntegrationName): void {
    this.services.update((services) => services.filter((service) => service.name !== name));
  }

  /** @param token of the connected account. Without one, the service is no longer linked. */
  updateLink(name: IntegrationName, token: unknown): void {
    const service = this.find(name);
    if (service) service.linked = !!token;
  }

  updateConfig(name: IntegrationName, show: unknown): void {
    const service = this.find(name);
    if (service) service.show = !!show;
  }

  /** Shows a service on the home screen or hides it there, also after a restart. */
  showInHome(name: IntegrationName, show: boolean): void {
    this.updateConfig(name, show);
    this.config.set({ showIntegration: { [name]: show } });
  }

  shouldShowInHome(name: IntegrationName): boolean {
    const service = this.find(name);
    if (!service) return false;
    return name === 'debitcard' ? service.show && !service.linked : service.show;
  }

  /** By name. */
  get(): ServiceInfo[] {
    return this.services().toSorted((a, b) => (a.name < b.name ? -1 : 1));
  }

  getAvailableExchange(): ServiceInfo[] {
    return this.services().filter(
      ({ name, linked, show }) => this.exchangeList.includes(name) && linked && show,
    );
  }

  private find(name: IntegrationName): ServiceInfo | undefined {
    return this.services().find((service) => service.name === name);
  }
}
