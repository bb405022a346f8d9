// Days and hours as lists write them, by the phone's own time.

export const twoDigits = (part: number): string => String(part).padStart(2, '0');

/** "09:05" */
export const formatClock = (date: Date): string => `${twoDigits(date.getHours())}:${twoDigits(date.getMinutes())}`;

/** "03-01" */
export const monthAndDay = (date: Date): string => `${twoDigits(date.getMonth() + 1)}-${twoDigits(date.getDate())}`;
