export const capitalizeFirst = (text?: string | null): string => (text ? text[0].toUpperCase() + text.slice(1) : '');
