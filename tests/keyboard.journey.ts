import { expect, signIn, test } from './orbel-app'

test('a chat is opened, looked into, answered and left by keys alone', async ({ page }) => {
  await signIn(page)
  const { keyboard } = page
  const button = (name: string | RegExp) => page.getByRole('button', { name })
  const listed = button(/^Pay off/)
  const details = button('Chat details')

  await listed.focus()
  await keyboard.press('Enter')
  await expect(page.getByText('405 in interest', { exact: true })).toBeVisible()

  await details.focus()
  await keyboard.press('Enter')
  const panel = page.getByRole('complementary', { name: 'Chat details' })
  await expect(panel).toBeFocused()
  await keyboard.press('Tab')
  await expect(panel.getByRole('button', { name: 'Close' })).toBeFocused()
  await keyboard.press('Escape')
  await expect(details).toBeFocused()

  await button('Message or hold to speak').focus()
  await keyboard.press('Enter')
  await expect(page.getByRole('textbox')).toBeFocused()
  await keyboard.type('/play think')
  await keyboard.press('Control+Enter')
  await keyboard.type('And then')
  await expect(page.getByRole('article').getByText('shorter is better')).toBeVisible()
  await keyboard.press('Control+Enter')
  await keyboard.type('this')
  await expect(page.getByRole('paragraph').getByText('And then')).toBeVisible()
  await expect(page.getByRole('textbox')).toHaveValue('this')

  await button('Chats').focus()
  await keyboard.press('Enter')
  await expect(listed).toBeFocused()

  // The panel is gone by the time that the dialog closes which it opened.
  await button(/^Ada/).focus()
  await keyboard.press('Enter')
  await details.focus()
  await keyboard.press('Enter')
  await panel.getByRole('button', { name: 'Orbel details' }).focus()
  await keyboard.press('Enter')
  await expect(page.getByRole('dialog')).toBeFocused()
  await keyboard.press('Escape')
  await expect(details).toBeFocused()
})
