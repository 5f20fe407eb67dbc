import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { completeMailLink } from '../../shared/urls';
import { connectLineEdit } from './lineEdit';
import { controlDirective } from './valueControl';

lazyModule('tavrin.controls.values').directive(
  'kelbroUiLink',
  inject(['$injector', 'connectValueControl', 'TavrinUrlService'], ($injector, connectValueControl, TavrinUrlService) =>
    controlDirective('/lazy-modules/tavrin.controls.values/link', (place) => {
      const control = connectValueControl(place, { setToReadWhenKeyboardWillHideOnIOS: true });
      const { listElement$, listEntry$, getStored } = control;
      const { input$: linkEdit$, inputElement$: linkInputElement$, ...edit } = connectLineEdit($injector, control);
      const link$ = computed(control, [listElement$, listEntry$], (): string | null => getStored('link'));

      expose(control, {
        ...edit,
        link$,
        linkEdit$,
        linkInputElement$,
        /** A URL without a scheme is treated as a web page. */
        linkAttributes$: computed(control, [link$], (link) => {
          if (!link) return null;
          const url = completeMailLink(link);
          return TavrinUrlService.getAttributesForLink({ url: /^(mailto|tel):/i.test(url) ? url : TavrinUrlService.normalizeUrl(url) });
        }),
      });
    }),
  ),
);
