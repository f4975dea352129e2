import {
  type ComponentRef,
  EnvironmentInjector,
  Injector,
  type StaticProvider,
  type Type,
  createComponent,
} from '@angular/core';
import { PageStack } from '../components/page-stack/page-stack.directive';
import type { TestDevice } from './device';

/**
 * A page without its screen. It isn't shown yet: the test calls its hooks.
 * @param stack holds what the page asks of the stack that it stands on.
 * @param around is what the page finds in those around it.
 */
export function createPage<Page>(
  device: TestDevice,
  type: Type<Page>,
  stack: object = {},
  params: object = {},
  ...around: StaticProvider[]
): ComponentRef<Page> {
  const environmentInjector = device.get(EnvironmentInjector as Type<EnvironmentInjector>);
  const elementInjector = Injector.create({
    providers: [{ provide: PageStack, useValue: stack }, ...around],
    parent: environmentInjector,
  });
  const page = createComponent(type, { environmentInjector, elementInjector });
  for (const [name, value] of Object.entries(params)) page.setInput(name, value);
  return page;
}
