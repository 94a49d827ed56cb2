import { type ComponentProps, useRef } from 'react'

const INPUTS = {
  camera: { accept: 'image/*', capture: 'environment' },
  photo: { accept: 'image/*', multiple: true },
  file: {},
} satisfies Record<string, ComponentProps<'input'>>

export type FileSource = keyof typeof INPUTS

export const FILE_SOURCES = Object.keys(INPUTS) as FileSource[]

/** Lets the user pick files by the phone's own means, which open only through inputs of the page. */
export function useFileInputs(onPick: (files: File[]) => void) {
  const inputs = useRef<Partial<Record<FileSource, HTMLInputElement | null>>>({})
  return {
    open: (source: FileSource) => inputs.current[source]?.click(),
    inputs: FILE_SOURCES.map((source) => (
      <input
        key={source}
        ref={(input) => {
          inputs.current[source] = input
        }}
        type="file"
        hidden
        {...INPUTS[source]}
        onChange={({ currentTarget }) => {
          onPick([...(currentTarget.files ?? [])])
          // Or the same file could not be picked again.
          currentTarget.value = ''
        }}
      />
    )),
  }
}
