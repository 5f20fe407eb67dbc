import { inject } from '../../../framework/injectables';
import { configBlock } from '../../../framework/runBlocks';
import type { AppType } from '../../../shared/records';
import type { AppConfigProvider } from '../../contracts';
import { configureFendra } from '../fendra/configuration';
import { configureCorvano } from './corvano';
import { configurePemmo } from './pemmo';
import { configureQuillory } from './quillory';

/** Editions without an entry use the defaults. */
const configurations: Partial<Record<AppType, (provider: AppConfigProvider) => void>> = {
  fendra: configureFendra,
  pemmo: configurePemmo,
  corvano: configureCorvano,
  quillory: configureQuillory,
};

configBlock(
  'tavrin.apps',
  'appConfig',
  inject(['appConfigProvider', 'globals'], (provider, { appType }) => {
    // No other edition has its own sidebar, which contains the only links to the navigation, the switcher and the profile.
    provider.transformComponent(
      'tavrin-navigation-sidebar',
      inject([], () => 'tavrin-fendra-navigation-sidebar'),
    );
    // Without it, nobody could restore what they have deleted in another edition.
    provider.transformComponent(
      'tavrin-app-settings',
      inject([], () => 'tavrin-fendra-app-settings'),
    );
    configurations[appType]?.(provider);
  }),
);
