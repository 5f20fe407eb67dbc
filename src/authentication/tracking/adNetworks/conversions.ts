/*
 * Sends conversions to three ad networks, skipping each one that has no configured account or no
 * value in the conversion. A tag is set up synchronously before its first event, so events wait in
 * global variables until the network's script has loaded.
 */
import { once } from 'lodash-es';
import type { Conversion, TrackingSettings } from '../settings';

type Queue = { push(...values: unknown[]): unknown };

/** The global variables through which the scripts of the networks communicate with the page. */
export interface AdNetworkGlobals {
  dataLayer?: Queue;
  uetq?: Queue;
  UET?: new (options: { ti: string; q?: Queue }) => Queue;
  _linkedin_data_partner_ids?: string[];
  lintrk?: ((command: string, details: object) => void) & { q?: unknown[] };
}

/** Returns a function that reports a conversion. The tag of each network is set up on first use. */
export function makeConversionSender(
  page: AdNetworkGlobals,
  { gtag, uet, insight }: Pick<TrackingSettings, 'gtag' | 'uet' | 'insight'>,
  loadScript: (url: string) => Promise<void>,
) {
  const isSet = ({ scriptUrl, id }: typeof gtag) => Boolean(scriptUrl && id);
  const logFailure = (name: string) => () => console.error(`Failed to load ${name} script`);

  // This can't become an arrow function, because those have no `arguments` of their own.
  function pushToDataLayer(..._values: unknown[]) {
    page.dataLayer ??= [];
    // The tag ignores commands that are plain arrays.
    page.dataLayer.push(arguments);
  }
  const setUpGtag = once(() => {
    pushToDataLayer('set', 'allow_ad_personalization_signals', false);
    pushToDataLayer('js', new Date());
    pushToDataLayer('config', gtag.id);
    loadScript(`${gtag.scriptUrl}?id=${encodeURIComponent(gtag.id)}`).catch(logFailure('gtag'));
  });

  const setUpUet = once(() => {
    page.uetq ??= [];
    loadScript(uet.scriptUrl)
      .then(() => {
        if (!page.UET) throw new Error('The script has no tracker.');
        // Hands over the events queued so far and takes the place of the array. The sender reads
        // `page.uetq` on each call, so later events reach the tracker directly.
        page.uetq = new page.UET({ ti: uet.id, q: page.uetq });
        page.uetq.push('pageLoad');
      })
      .catch(logFailure('uet'));
  });

  const setUpInsight = once(() => {
    page._linkedin_data_partner_ids = [...(page._linkedin_data_partner_ids ?? []), insight.id];
    const q: unknown[] = [];
    // Keeps an existing function; otherwise this substitute collects the calls in its own `q`.
    page.lintrk ??= Object.assign((command: string, details: object) => void q.push([command, details]), { q });
    loadScript(insight.scriptUrl).catch(logFailure('linkedIn'));
  });

  return ({ label, action, id }: Conversion) => {
    if (label && isSet(gtag)) {
      setUpGtag();
      pushToDataLayer('event', 'conversion', { send_to: `${gtag.id}/${label}` });
    }
    if (action && isSet(uet)) {
      setUpUet();
      page.uetq?.push('event', action, {});
    }
    // An unset id arrives as 0 or NaN, since `Number('')` is 0 and `Number(undefined)` is NaN.
    // Both are falsy and skip the network.
    if (id && isSet(insight)) {
      setUpInsight();
      page.lintrk?.('track', { conversion_id: id });
    }
  };
}
