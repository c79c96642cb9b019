import './choices.css';
import type { ComponentChildren } from 'preact';

interface Props {
  id: string;
  question: ComponentChildren;
  /** One button for each answer. */
  children: ComponentChildren;
}

/** A question that one tap answers, beside the field that raises it. */
export const Choices = ({ id, question, children }: Props) => (
  <fieldset id={id} class="choices">
    <legend>{question}</legend>
    {children}
  </fieldset>
);
