import { useEffect, useLayoutEffect, useRef, useState, type CSSProperties } from 'react';
import { drawDiagram, drawnDiagram, wakeEngine } from './draw-diagram.web';
import {
  DIAGRAM_GROUND,
  FIRST_HEIGHT,
  FORMULA_SIZE,
  type Drawing as Draw,
  type DrawingProps,
  type FormulasStandInText,
  type PrepareDiagrams,
} from './port';
import type { setFormula } from './set-formula';

export const formulasStandInText: FormulasStandInText = true;

/** A formula is set into the page itself, which takes next to no time; a diagram is an image. */
export const Drawing: Draw = (props) => (props.kind === 'diagram' ? <Diagram {...props} /> : <Formula {...props} />);

export const prepareDiagrams: PrepareDiagrams = () => void wakeEngine();

let typeset: typeof setFormula | undefined;
let loading: Promise<unknown> | undefined;

const loadTypesetter = () =>
  (loading ??= Promise.all([import('./set-formula'), loadSheet()]).then(
    ([module]) => {
      typeset = module.setFormula;
    },
    () => {
      loading = undefined;
    },
  ));

/** Without it a formula is a heap of letters. */
const loadSheet = () =>
  new Promise((resolve, reject) => {
    const sheet = document.createElement('link');
    sheet.addEventListener('load', resolve);
    sheet.addEventListener('error', reject);
    document.head.append(Object.assign(sheet, { rel: 'stylesheet', href: '/~drawing/katex.css' }));
  });

function Formula({ kind, source, color }: DrawingProps) {
  const place = useRef<HTMLSpanElement>(null);
  useLayoutEffect(() => {
    let isWanted = true;
    const draw = () => {
      if (!isWanted || place.current === null) return;
      // Without a network the sentence would miss a word.
      if (typeset === undefined) place.current.textContent = source;
      else place.current.innerHTML = typeset(source, kind === 'display');
      place.current.style.minHeight = '0';
    };
    if (typeset === undefined) void loadTypesetter().then(draw);
    else draw();
    return () => {
      isWanted = false;
    };
  }, [source, kind]);
  return <span ref={place} style={{ ...(kind === 'display' ? onItsOwn : amongWords), minHeight: FIRST_HEIGHT[kind], color }} />;
}

function Diagram({ source, until }: Pick<DrawingProps, 'source' | 'until'>) {
  const [diagram, setDiagram] = useState(() => drawnDiagram(source));
  useEffect(() => {
    if (diagram !== undefined) return undefined;
    let isWanted = true;
    void drawDiagram(source).then((drawn) => {
      if (isWanted) setDiagram(drawn);
    });
    return () => {
      isWanted = false;
    };
  }, [diagram, source]);
  if (diagram === null) return null;
  if (diagram === undefined) return until ?? <div style={{ height: FIRST_HEIGHT.diagram }} />;
  const { address, width, height } = diagram;
  return <img src={address} alt={source} width={width} height={height} style={diagramLook} />;
}

// Nothing is drawn over what stands around it. On a line of its own, what is wider than the page can be moved aside.
const amongWords: CSSProperties = {
  fontSize: FORMULA_SIZE,
  display: 'inline-block',
  maxWidth: '100%',
  contain: 'paint',
  // Arrows and slanted letters stand out a little.
  padding: 3,
  margin: -3,
};
const onItsOwn: CSSProperties = { fontSize: FORMULA_SIZE, overflowX: 'auto', overflowY: 'hidden', contain: 'paint', padding: '8px 4px' };
const diagramLook: CSSProperties = {
  boxSizing: 'border-box',
  maxWidth: '100%',
  height: 'auto',
  alignSelf: 'center',
  padding: 8,
  borderRadius: 10,
  backgroundColor: DIAGRAM_GROUND,
  pointerEvents: 'none',
};
