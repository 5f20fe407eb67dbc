import type { Pending } from '../framework/standIns';

export default {
  TavrinTableEditorService: { meanwhile: 'Tables are edited as text.' },
  ControlServiceArrowNavigation: { meanwhile: 'The table has no selected cell.' },
  enterControlEditMode: { meanwhile: 'Values are not edited in place.' },
  SelectReferenceDialog: { meanwhile: 'No entry can be chosen.' },
  ElementDetailsDialog: { meanwhile: 'Fields keep their settings.' },
  ListElementHeaderDialog: { meanwhile: 'Columns have no menu.' },
  SwitchVisibleElementsDialog: { meanwhile: 'All fields are shown.' },
  DependencySettingsDialog: { meanwhile: 'Dependencies keep their settings.' },
} satisfies Pending;
