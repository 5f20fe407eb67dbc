/*
 * Loads a language's table of texts from a JSON file in the installed phone app. A load waits for
 * the device, builds the file's address from that of the page, reads the bytes and parses them.
 * Outside the app the factory still returns a function, but calling it throws.
 */
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import { onDeviceReady } from '../contracts/phoneShell';
import { decodeUtf8 } from './decodeUtf8';

const decode = (bytes: ArrayBuffer) =>
  typeof TextDecoder === 'undefined' ? decodeUtf8(new Uint8Array(bytes)) : new TextDecoder().decode(bytes);

module('tavrin.localization').factory(
  'TavrinMobileTranslationsLoader',
  inject(['$injector', '$q', 'globals'], ($injector, $q, { isMobileApp }) => {
    if (!isMobileApp) {
      return () => {
        throw new Error('The mobile loader can only be used in the mobile app.');
      };
    }

    const whenDeviceIsReady = new Promise<void>((resolve) => onDeviceReady(resolve));

    return (options) => {
      if (typeof options?.prefix !== 'string' || typeof options.suffix !== 'string') {
        throw new Error("Couldn't load static files, no prefix or suffix specified!");
      }
      const { prefix, key, suffix } = options;

      const load = async () => {
        await whenDeviceIsReady;
        // the file is next to the page in the app's package
        const folder = location.pathname.replace(/[^/]*$/, '');
        // With the page at `/www/index.html`, the prefix `/localization/locale-` and the key `de`,
        // the path is `/www/localization/locale-de` plus the suffix. The folder ends in a slash,
        // so the prefix loses its own.
        const file = location.origin + folder + prefix.replace(/^\/+/, '') + key + suffix;
        return JSON.parse(decode(await $injector.get('TavrinMobileFileService').readFileAsArrayBuffer(file)));
      };
      return $q.when(load()).catch((error) => {
        console.error(`Failed to load locale for ${key}`, error);
        return $q.reject(key);
      });
    };
  }),
);
