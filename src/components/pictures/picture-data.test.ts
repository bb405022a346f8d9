import { expect, it } from 'vitest';
import { drawingIn } from './picture-data';

it('knows a drawing however its address is written: an image view could stop the app with it', () => {
  const drawings = [
    'data:image/svg+xml,<svg/>',
    'DATA:IMAGE/SVG+XML;BASE64,PHN2Zy8+',
    'data:image/s\tvg+xml;charset=utf-8,%3Csvg/%3E',
    'data:\nimage/svg+xml ;base64,PHN2Zy8+',
  ];
  expect(drawings.map(drawingIn)).toEqual(drawings.map(() => '<svg/>'));
  expect(drawingIn('data:image/svg+xml,100%')).toBe('');
  expect(['data:image/png;base64,PHN2Zy8+', 'https://a.example/image/svg+xml,', 'blob:image/svg+xml'].map(drawingIn)).toEqual([
    undefined,
    undefined,
    undefined,
  ]);
});
