/** Whether a host, with or without a port, is a name of this machine. Other names would let foreign pages pass as the client. */
export const isOwnHost = (host: string) => /^(([\w-]+\.)*localhost|127\.0\.0\.1|\[::1\])(:\d+)?$/i.test(host);
