/** The actions and loader parameters that the page may send to the data SDK. Types only. */
export type * from './contracts/actionPayloads';
export type * from './contracts/commandParameters';
export type * from './contracts/loaderParameters';
