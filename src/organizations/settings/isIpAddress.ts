/** Whether the text is an IPv4 or IPv6 address, with an optional prefix length. */
export function isIpAddress(text: string): boolean {
  const [address, length = '0', ...rest] = text.split('/');
  const isVersion6 = address.includes(':');
  if (rest.length || !/^\d+$/.test(length) || Number(length) > (isVersion6 ? 128 : 32)) return false;
  if (isVersion6) return URL.canParse(`http://[${address}]`);
  return /^\d+(\.\d+){3}$/.test(address) && URL.canParse(`http://${address}`) && new URL(`http://${address}`).hostname === address;
}
