/** Lets the user pick pictures. Empty when they change their mind. */
export function pickFiles(options: { capture?: string; multiple?: boolean }): Promise<File[]> {
  const input = Object.assign(document.createElement('input'), {
    type: 'file',
    accept: 'image/*',
    ...options,
  })
  return new Promise((resolve) => {
    const answer = () => {
      input.remove()
      resolve([...(input.files ?? [])])
    }
    input.addEventListener('change', answer)
    input.addEventListener('cancel', answer)
    // Some browsers forget an input that is not in the page before it has answered.
    input.hidden = true
    document.body.append(input)
    input.click()
  })
}
