export interface Locale {
  /** The device's first language, such as "zh-CN". */
  current(): string;
}
