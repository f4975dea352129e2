import { Directive, ElementRef, inject } from '@angular/core';

/** Plays an animation of the style sheet on its element, `shake` or `pulse`, when told to. */
@Directive({ selector: '[animate]' })
export class Animate {
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

  animate(animationName: string): void {
    this.element.classList.add(animationName);
    setTimeout(() => this.element.classList.remove(animationName), 600);
  }
}
