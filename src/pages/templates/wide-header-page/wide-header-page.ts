import { NgTemplateOutlet } from '@angular/common';
import { Component, inject, input, viewChild } from '@angular/core';
import { IonContent, IonFooter } from '@ionic/angular';
import {
  ExpandableHeaderComponent,
  ExpandableHeaderPrimaryComponent,
} from '../../../components/expandable-header/expandable-header.component';
import { ContentBackgroundColor } from '../../../directives/content-background-color/content-background-color';
import { FixedScrollBgColor } from '../../../directives/fixed-scroll-bg-color/fixed-scroll-bg-color';
import { NavbarBg } from '../../../directives/navbar-bg/navbar-bg';
import { RevealAtScrollPosition } from '../../../directives/reveal-at-scroll-pos/reveal-at-scroll-pos';
import { PlatformProvider } from '../../../providers/platform/platform.provider';
import { PAGE_FRAME } from '../../page-frame';

/**
 * The frame of a page whose large title goes over into the bar as the page scrolls. What the page
 * puts in is marked: `<ion-buttons right slot="end">`, with `wide-header-bar-button` on each button,
 * `beside-title`, `page-content`, `footer-content`.
 */
@Component({
  selector: 'wide-header-page',
  imports: [
    ContentBackgroundColor,
    ExpandableHeaderComponent,
    ExpandableHeaderPrimaryComponent,
    FixedScrollBgColor,
    IonFooter,
    NavbarBg,
    NgTemplateOutlet,
    PAGE_FRAME,
    RevealAtScrollPosition,
  ],
  host: {
    // Ionic lays out and moves the page by this class, where the bar is no child of the page itself.
    class: 'ion-page',
    // Or browsers would show it wherever the mouse rests.
    '[attr.title]': 'null',
  },
  templateUrl: './wide-header-page.html',
})
export class WideHeaderPage {
  readonly title = input('');
  /** A white picture of the title, to be shown in its place. */
  readonly logo = input<string>();
  readonly headerColor = input<string>();
  /** The large title then just scrolls away. */
  readonly disableFade = input(false);

  readonly scrollArea = viewChild.required(IonContent);
  protected readonly platformProvider = inject(PlatformProvider);
}
