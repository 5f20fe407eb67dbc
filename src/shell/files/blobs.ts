import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';

/** Uses a blob as the source of an image, audio or video element. Its object URL is revoked when the element no longer shows it. */
module('tavrin.files').directive(
  'blobSrc',
  inject(['ObservableValueFromTavgularExpression'], (ObservableValueFromTavgularExpression) => ({
    restrict: 'A',
    link(scope, element, attributes) {
      const media = element[0] as HTMLImageElement | HTMLMediaElement;
      media.crossOrigin = 'Anonymous';
      let url: string | undefined;
      const release = () => {
        if (url) URL.revokeObjectURL(url);
      };
      const blob$ = ObservableValueFromTavgularExpression<Blob | null | undefined>({ scope, expression: attributes.blobSrc });
      const unsubscribe = blob$.stream((blob) => {
        release();
        url = blob ? URL.createObjectURL(blob) : undefined;
        if (url) media.src = url;
        else media.removeAttribute('src');
        if ('load' in media) media.load();
      });
      onScopeEnd(scope, () => {
        unsubscribe();
        release();
      });
    },
  })),
);

module('tavrin.files').component('tavrinImageFile', {
  templateUrl: '/templates/shared/tavrin-image-file',
  controller: inject(['$attrs', '$scope', 'tavgularComponentBindings'], ($attrs, $scope, tavgularComponentBindings) => {
    expose($scope, tavgularComponentBindings<{ blob$: ReadOnlyObservableValue<Blob | undefined> }>($scope, $attrs, { blob$: '$' }));
  }),
});
