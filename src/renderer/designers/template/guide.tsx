/*
 * Shows a short illustrated guide in a modal, one step at a time, with a small SVG drawing above
 * each step's points. The dialog component holds the only state, the index of the open step, and
 * passes its setter down so that the step view can move or close. Each step comes from the texts
 * and names its picture by key, which a table at the end turns into a drawing component. The
 * drawings are built from four small shape helpers and paint in source order, so later shapes
 * cover earlier ones.
 */
import { type ComponentType, type ReactNode, useState } from 'react';
import type { GuideStep } from '../../texts/template-guide';
import { uiTexts } from '../../texts/ui-texts';
import { Button } from '../../ui/button';
import { Icon } from '../../ui/icon';
import { Modal } from '../../ui/modal';

const texts = uiTexts.template;
const { guide } = texts;
const { sample } = guide;

interface GuideProps {
  /**
   * Picks the list of steps, and in the first drawing decides between dotted-line style leaders
   * and boxes.
   */
  isWord: boolean;
}

/** The button, and the five steps of making a template that it opens. */
export function TemplateGuideDialog({ isWord }: GuideProps) {
  // Undefined means closed. The button sets 0, so the guide starts at its first step each time it
  // is opened.
  const [index, setIndex] = useState<number>();
  return (
    <>
      <Button variant="secondary" onClick={() => setIndex(0)}>
        <Icon name="help" />
        {guide.open}
      </Button>
      {index !== undefined && <GuideSteps isWord={isWord} index={index} onGo={setIndex} />}
    </>
  );
}

/** `onGo` without an index closes the guide. */
function GuideSteps({
  isWord,
  index,
  onGo,
}: GuideProps & { index: number; onGo(index: number | undefined): void }) {
  const steps = isWord ? guide.word : guide.excel;
  // The assertion relies on the index staying within the list: the back button is disabled at 0,
  // the dots pass their own positions, and the last step's button passes undefined instead of a
  // higher index.
  const { picture, title, points } = steps[index]!;
  // The capital letter matters: JSX would take a lowercase name for a plain element.
  const Picture = GUIDE_PICTURES[picture];
  // With five steps this is true at index 4, where the main button closes the guide instead of
  // asking for index 5.
  const isLast = index === steps.length - 1;
  return (
    <Modal title={guide.title} width={620} onClose={() => onGo(undefined)}>
      <svg className="guide-picture" viewBox="0 0 320 180" aria-hidden="true">
        <Picture isWord={isWord} />
      </svg>
      <div className="guide__step" aria-live="polite">
        <h3>{`${guide.step(index + 1, steps.length)}: ${title}`}</h3>
        <ul className="guide__points">
          {points.map((point) => (
            <li key={point}>{point}</li>
          ))}
        </ul>
      </div>
      <div className="guide__buttons">
        <Button variant="secondary" disabled={index === 0} onClick={() => onGo(index - 1)}>
          {guide.previous}
        </Button>
        <div>
          {steps.map((step, at) => (
            <button
              key={step.picture}
              type="button"
              className="guide__dot"
              aria-label={guide.go(at + 1)}
              aria-current={at === index ? 'step' : undefined}
              onClick={() => onGo(at)}
            />
          ))}
        </div>
        <Button onClick={() => onGo(isLast ? undefined : index + 1)}>
          {isLast ? guide.done : guide.next}
        </Button>
      </div>
    </Modal>
  );
}

// The drawings are 320 by 180 units. A shape's look is a class, so that it has the colours of the theme.

interface BoxProps {
  at: [x: number, y: number, width: number, height: number];
  /**
   * Becomes the end of a class name, so a new look also needs a style of that name.
   */
  look?: 'plain' | 'lit' | 'grey' | 'solid';
  radius?: number;
}

function Box({ at: [x, y, width, height], look = 'plain', radius = 3 }: BoxProps) {
  // Without ry, SVG uses rx for both directions, so the corners are round evenly.
  return <rect className={`guide-picture__${look}`} {...{ x, y, width, height }} rx={radius} />;
}

interface WordsProps {
  /**
   * In SVG, y is the baseline of the words, not their top. Words in a box from 42 to 65 therefore
   * stand at 57.
   */
  at: [x: number, y: number];
  look?: 'text' | 'caption' | 'title' | 'warning' | 'reversed';
  /**
   * Makes x the middle of the words: 160 centres them in a box that starts at 60 and is 200 wide.
   */
  isCentered?: boolean;
  children: ReactNode;
}

function Words({ at: [x, y], look = 'text', isCentered, children }: WordsProps) {
  return (
    <text className={`guide-picture__${look}`} x={x} y={y} textAnchor={isCentered ? 'middle' : undefined}>
      {children}
    </text>
  );
}

function Stroke({ d, look = 'line' }: { d: string; look?: 'line' | 'leader' | 'tick' }) {
  return <path className={`guide-picture__${look}`} d={d} />;
}

function Pointer({ at: [x, y] }: { at: [x: number, y: number] }) {
  // The tip is at the given point and the rest is relative to it, so moving the pointer changes
  // only the first pair of numbers.
  return <path className="guide-picture__pointer" d={`M${x} ${y}v15l4-3.5 3 6.5 2.5-1-3-6.5h5z`} />;
}

function PickPicture({ isWord }: GuideProps) {
  return (
    <>
      <Box at={[60, 14, 200, 152]} />
      <Words at={[160, 42]} look="title" isCentered>
        {sample.title}
      </Words>
      {sample.labels.map((label, line) => {
        // Gives 60, 92 and 124 for the first three labels. A fourth would start at 156, and its
        // box of 21 would pass the frame's lower edge at 166.
        const y = 60 + line * 32;
        // The first label keeps its lit box in both kinds, because the pointer at 206, 71 lies
        // inside it.
        const hasLeader = line > 0 && isWord;
        return (
          <g key={label}>
            <Words at={[74, y + 14]}>{label}</Words>
            {hasLeader ? (
              <Stroke look="leader" d={`M134 ${y + 14}H246`} />
            ) : (
              <Box at={[132, y, 114, 21]} look={line === 0 ? 'lit' : 'grey'} />
            )}
          </g>
        );
      })}
      <Pointer at={[206, 71]} />
    </>
  );
}

function NamePicture() {
  return (
    <>
      <Box at={[60, 14, 200, 152]} radius={6} />
      <Words at={[74, 36]} look="caption">
        {texts.label}
      </Words>
      <Box at={[74, 42, 172, 23]} look="lit" />
      <Words at={[82, 57]}>{sample.name}</Words>
      <Words at={[74, 84]} look="caption">
        {texts.fieldType}
      </Words>
      <Box at={[74, 90, 172, 23]} />
      <Words at={[82, 105]}>{texts.types.text}</Words>
      <Stroke d="M230 100l4 4 4-4" />
      <Box at={[74, 131, 12, 12]} look="solid" />
      <Stroke look="tick" d="M77 137l2.5 2.5 4-5" />
      <Words at={[93, 140.5]}>{texts.isRequired}</Words>
    </>
  );
}

function EditPicture() {
  // Twelve cells of 80 by 27, row by row, starting at 40, 56. The lit cell drawn after them at
  // 120, 83 covers column 1, row 1, so its numbers must follow any change to this grid.
  const cells = [0, 1, 2, 3].flatMap((row) => [0, 1, 2].map((column) => ({ row, column })));
  return (
    <>
      <Box at={[40, 16, 240, 28]} radius={5} />
      <Words at={[53, 33.5]}>
        <tspan fontWeight={600}>B</tspan>
        <tspan x={76} fontStyle="italic">
          I
        </tspan>
        <tspan x={95} textDecoration="underline">
          U
        </tspan>
      </Words>
      <Box at={[116, 20, 22, 20]} look="lit" />
      <Stroke d="M121 25h12v10h-12zM121 30h12M127 25v10M152 26h12M152 30h8M152 34h12M176 26h12M178 30h8M176 34h12" />
      {cells.map(({ row, column }) => (
        <Box
          key={`${row}:${column}`}
          at={[40 + column * 80, 56 + row * 27, 80, 27]}
          look={row === 0 ? 'grey' : 'plain'}
          radius={0}
        />
      ))}
      <Box at={[120, 83, 80, 27]} look="lit" radius={0} />
      <Words at={[127, 100]}>{sample.cell}</Words>
      <Stroke d="M170 90v13" />
      <Pointer at={[184, 99]} />
    </>
  );
}

/**
 * The save button spans 246 to 288, which is why its centred words stand at 267.
 */
function SavePicture() {
  return (
    <>
      <Box at={[20, 64, 280, 46]} radius={6} />
      <Words at={[33, 91]} look="title">{`${sample.title} *`}</Words>
      <Words at={[146, 90]} look="warning">
        {texts.unsaved}
      </Words>
      <Box at={[246, 75, 42, 24]} look="solid" radius={5} />
      <Words at={[267, 90.5]} look="reversed" isCentered>
        {texts.save}
      </Words>
      <Pointer at={[277, 92]} />
    </>
  );
}

/**
 * A form on the left and the resulting page on the right; the same sample value appears in the
 * first field and in the lit place, which links the two.
 */
function UsePicture() {
  return (
    <>
      <Box at={[14, 22, 124, 136]} radius={6} />
      {sample.labels.map((label, line) => (
        <g key={label}>
          <Words at={[24, 41 + line * 40]} look="caption">
            {label}
          </Words>
          <Box at={[24, 46 + line * 40, 104, 20]} look={line === 0 ? 'lit' : 'plain'} />
        </g>
      ))}
      <Words at={[30, 59.5]}>{sample.value}</Words>
      <Stroke d="M147 90h20M161 84l6 6-6 6" />
      <Box at={[176, 14, 130, 152]} />
      <Words at={[241, 42]} look="title" isCentered>
        {sample.title}
      </Words>
      <Box at={[188, 55, 84, 18]} look="lit" />
      <Words at={[194, 67.5]}>{sample.value}</Words>
      {[106, 92, 106, 64].map((width, line) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a line is known by its place
        <Box key={line} at={[188, 87 + line * 17, width, 5]} look="grey" />
      ))}
    </>
  );
}

/**
 * The record type makes the compiler demand a drawing for each picture key a step can name. Being
 * a constant, it is filled only when the module has loaded, which is soon enough because it is
 * read during rendering.
 */
const GUIDE_PICTURES: Readonly<Record<GuideStep['picture'], ComponentType<GuideProps>>> = {
  pick: PickPicture,
  name: NamePicture,
  edit: EditPicture,
  save: SavePicture,
  use: UsePicture,
};
