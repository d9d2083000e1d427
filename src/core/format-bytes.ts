const units: [size: number, name: string, decimals: number][] = [
  [1024 ** 3, 'GB', 2],
  [1024 ** 2, 'MB', 1],
  [1024, 'KB', 1],
];

export function formatBytes(bytes: number | null | undefined): string {
  if (bytes == null) return '';
  const [size, name, decimals] = units.find(([from]) => bytes >= from) ?? [1, 'B', 0];
  return `${(bytes / size).toFixed(decimals)} ${name}`;
}
