import { BlockList, isIP } from 'node:net';

/** IP addresses as organizations enter them: "192.168.1.4", "2001:db8::1", or with a prefix length, "10.0.0.0/8". */

const kindOf = (address: string) => (isIP(address) === 6 ? 'ipv6' : 'ipv4');

function add(list: BlockList, text: string): void {
  const [address, length] = text.split('/');
  if (!length) list.addAddress(address, kindOf(address));
  else list.addSubnet(address, Number(length), kindOf(address));
}

export function isAddress(text: string): boolean {
  try {
    add(new BlockList(), text);
    return true;
  } catch {
    return false;
  }
}

export function isAmong(address: string, allowed: readonly string[]): boolean {
  const list = new BlockList();
  for (const text of allowed.filter(isAddress)) add(list, text);
  return isIP(address) !== 0 && list.check(address, kindOf(address));
}
