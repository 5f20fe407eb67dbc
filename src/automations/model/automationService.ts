/*
 * Builds one service as a flat merge of four groups of methods. The prototypes come first because
 * the placeholders call their format builders, and on a shared name the later group would win.
 */
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { makePlaceholders } from './placeholders';
import { makePrototypes } from './prototypes';
import { makeRequests } from './requests';
import { makeTexts } from './texts';
import '/templates/lazy-modules/tavrin.automations/automations.css';

lazyModule('tavrin.automations').factory(
  'AutomationService',
  inject(['$injector'], ($injector) => {
    const prototypes = makePrototypes($injector);
    return { ...prototypes, ...makeTexts($injector), ...makePlaceholders($injector, prototypes), ...makeRequests($injector) };
  }),
);
