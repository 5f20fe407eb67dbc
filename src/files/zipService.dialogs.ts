import { inject } from '../framework/injectables';
import { lazyModule } from '../framework/modules';
import type { TavrinZipService, ZipEntry } from './contracts';
import { fileExtensionToMimetype } from './fileKinds';

const isMacMetadata = ({ name }: ZipEntry) => name.startsWith('__MACOSX') || name.includes('.DS_Store');
const toArchive = (bytes: Uint8Array<ArrayBuffer>) => new Blob([bytes], { type: 'application/zip' });

function toContent(name: string, bytes: Uint8Array<ArrayBuffer>, asBlob: boolean) {
  if (!asBlob) return new TextDecoder().decode(bytes);
  const type = name.includes('.') ? fileExtensionToMimetype(name) : undefined;
  return new Blob([bytes], { type: type ?? 'application/octet-stream' });
}

lazyModule('tavrin.dialogs').factory(
  'TavrinZipService',
  inject(['$q', 'TavrinFileService', 'tavrinLazyLoad'], ($q, TavrinFileService, tavrinLazyLoad): TavrinZipService => {
    const loadLibrary = () =>
      tavrinLazyLoad.load('tavrin.zip', ['zipLibrary']).then(({ zipLibrary }) => {
        if (!zipLibrary) throw new Error('The ZIP library failed to load.');
        return zipLibrary;
      });
    const readBytes = (blob: Blob) => TavrinFileService.readFileAsArrayBuffer(blob).then((buffer) => new Uint8Array(buffer));

    async function unzip({
      file,
      filter,
      parseAsBlob = false,
    }: {
      file: Blob;
      filter: (entry: ZipEntry) => boolean;
      parseAsBlob?: boolean;
    }) {
      const [library, bytes] = await $q.all([loadLibrary(), readBytes(file)]);
      const entries = await $q.when(library.unzip(bytes, (entry) => !isMacMetadata(entry) && filter(entry)));
      return Object.fromEntries(Object.entries(entries).map(([name, content]) => [name, toContent(name, content, parseAsBlob)]));
    }

    return {
      unzip: unzip as TavrinZipService['unzip'],

      async zipMultiple({ filesByName }) {
        const [library, files] = await $q.all([loadLibrary(), $q.tavrin.mapValues(filesByName, readBytes)]);
        return toArchive(library.zipSync(files));
      },

      async zipAsync(folder) {
        const library = await loadLibrary();
        return toArchive(await $q.when(library.zip(folder)));
      },
    };
  }),
);
