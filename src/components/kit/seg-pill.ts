/**
 * Keeps the sliding highlight of a segmented control under its chosen segment, through the style variables
 * `--seg-x`, `--seg-y`, `--seg-w` and `--seg-h` of the control. Answers how to stop.
 */
export function trackSegPill(segment: HTMLElement | null | undefined): (() => void) | undefined {
  const control = segment?.closest<HTMLElement>('.tlx-seg');
  if (!segment || !control) return undefined;
  const place = () => {
    // A hidden control has no sizes.
    if (!segment.offsetWidth) return;
    control.style.setProperty('--seg-x', `${segment.offsetLeft}px`);
    control.style.setProperty('--seg-y', `${segment.offsetTop}px`);
    control.style.setProperty('--seg-w', `${segment.offsetWidth}px`);
    control.style.setProperty('--seg-h', `${segment.offsetHeight}px`);
    if (control.hasAttribute('data-seg-ready')) return;
    // Laid out once without transitions, so that the highlight doesn't slide in from the corner.
    control.getBoundingClientRect();
    control.setAttribute('data-seg-ready', '');
  };
  place();
  const observer = new ResizeObserver(place);
  observer.observe(segment);
  observer.observe(control);
  return () => observer.disconnect();
}
