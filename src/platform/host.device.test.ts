import { beforeEach, describe, expect, it, vi } from 'vitest'
import { toBase64 } from './files/base64'
import { createMemoryFiles } from './files/files.memory'
import { stubPhoneFilesystem } from './files/phone-filesystem.stub'
import type { Host } from './host'
import { openHost } from './open-host'
import { replacePlatform } from './platform-name'

const plugins = vi.hoisted(() => ({
  filesystem: {} as object,
  getLaunchUrl: vi.fn(),
  request: vi.fn(),
  downloadFile: vi.fn(),
  uploadFile: vi.fn(),
  onTransferProgress: vi.fn(),
  openDocument: vi.fn(),
  addListener: vi.fn(),
  schedule: vi.fn(),
  getPending: vi.fn(),
  cancel: vi.fn(),
  checkExactNotificationSetting: vi.fn(),
}))

vi.mock('@capacitor/filesystem', async (original) => ({
  ...(await original<object>()),
  Filesystem: new Proxy({}, { get: (_, name) => Reflect.get(plugins.filesystem, name) }),
}))
vi.mock('@capacitor/app', () => ({
  App: { getLaunchUrl: plugins.getLaunchUrl, addListener: plugins.addListener },
}))
vi.mock('@capacitor/local-notifications', () => ({
  LocalNotifications: {
    schedule: plugins.schedule,
    getPending: plugins.getPending,
    cancel: plugins.cancel,
    checkExactNotificationSetting: plugins.checkExactNotificationSetting,
  },
}))
vi.mock('@capacitor/core', async (original) => ({
  ...(await original<object>()),
  CapacitorHttp: { request: plugins.request },
}))
vi.mock('@capacitor/file-transfer', () => ({
  FileTransfer: {
    downloadFile: plugins.downloadFile,
    uploadFile: plugins.uploadFile,
    addListener: plugins.onTransferProgress,
  },
}))
vi.mock('@capacitor/file-viewer', () => ({
  FileViewer: { openDocumentFromLocalPath: plugins.openDocument },
}))

let disk = createMemoryFiles()
let host: Host

beforeEach(async () => {
  vi.clearAllMocks()
  disk = createMemoryFiles()
  plugins.filesystem = stubPhoneFilesystem(disk)
  plugins.addListener.mockResolvedValue({ remove: vi.fn() })
  const session = new Map<string, string>()
  vi.stubGlobal('sessionStorage', {
    getItem: (key: string) => session.get(key) ?? null,
    setItem: (key: string, value: string) => session.set(key, value),
  })
  replacePlatform('android')
  host = await openHost()
})

/** Sends an event of the phone to all that listen to it. */
function tell(event: string, data?: object): void {
  for (const [name, listener] of plugins.addListener.mock.calls) if (name === event) listener(data)
}

describe('app', () => {
  it('gives the link that started it once, also when the page is loaded again', async () => {
    plugins.getLaunchUrl.mockResolvedValue({ url: 'orbel://miniprog/notes' })
    expect(await host.app.takeLaunchUrl()).toBe('orbel://miniprog/notes')
    expect(await (await openHost()).app.takeLaunchUrl()).toBeNull()
    plugins.getLaunchUrl.mockResolvedValue(undefined)
    expect(await host.app.takeLaunchUrl()).toBeNull()
  })

  it('follows a link that was tapped while it ran as often as it is tapped, and never by itself', async () => {
    const opened = vi.fn()
    host.app.onUrlOpen(opened)
    const url = 'orbel://miniprog/notes'
    tell('appUrlOpen', { url })
    tell('appUrlOpen', { url })
    expect(opened.mock.calls).toEqual([[url], [url]])
    plugins.getLaunchUrl.mockResolvedValue({ url })
    expect(await (await openHost()).app.takeLaunchUrl()).toBeNull()
  })

  it('on an iPhone, goes on beneath a call, and rests in the background', () => {
    replacePlatform('ios')
    const heard: boolean[] = []
    const leave = host.app.onActiveChange((isActive) => heard.push(isActive))
    tell('appStateChange', { isActive: false })
    tell('appStateChange', { isActive: true })
    expect(heard).toEqual([])
    tell('pause')
    tell('resume')
    leave()
    tell('pause')
    expect(heard).toEqual([false, true])
  })

  it('shows a reminder without asking for the right to set alarms', async () => {
    await host.notifications.show({ id: 1, title: 'Tea', body: 'Now', extra: {} })
    const [{ notifications }] = plugins.schedule.mock.calls[0]!
    const expected = { sound: 'default', isExactNotification: false }
    expect(notifications).toEqual([expect.objectContaining(expected)])
  })

  it.each([
    ['ios', undefined, false],
    ['android', 'granted', true],
    ['android', 'denied', false],
  ] as const)(
    'plans reminders in place of those before, aloud: %s, exact alarms %s',
    async (platform, exact_alarm, isExactNotification) => {
      replacePlatform(platform)
      plugins.checkExactNotificationSetting.mockResolvedValue({ exact_alarm })
      const old = { notifications: [{ id: 7 }] }
      plugins.getPending.mockResolvedValue(old)
      const time = { on: { hour: 20, minute: 0 } }
      await host.notifications.plan([{ id: 1, title: 'Tea', body: 'Now', extra: {}, time }])
      expect(plugins.cancel).toHaveBeenCalledExactlyOnceWith(old)
      const [{ notifications }] = plugins.schedule.mock.calls[0]!
      const schedule = expect.objectContaining(time)
      const expected = { id: 1, schedule, sound: 'default', silent: true, isExactNotification }
      expect(notifications).toEqual([expect.objectContaining(expected)])
    },
  )

  it('tells nothing to a listener that left before the plugin had registered it', async () => {
    const remove = vi.fn()
    plugins.addListener.mockResolvedValue({ remove })
    const heard: string[] = []
    const leave = host.app.onUrlOpen((url) => heard.push(url))
    tell('appUrlOpen', { url: 'first' })
    leave()
    tell('appUrlOpen', { url: 'second' })
    expect(heard).toEqual(['first'])
    await expect.poll(() => remove).toHaveBeenCalledOnce()
  })
})

describe('requests', () => {
  const bytes = new Uint8Array([0, 200, 13, 255])
  const post = () =>
    host.http!.request({
      url: 'https://s/sync',
      method: 'POST',
      headers: { 'Content-Type': 'application/octet-stream' },
      data: bytes,
      responseType: 'arraybuffer',
    })

  it('carry bytes both ways', async () => {
    plugins.request.mockResolvedValue({ status: 200, headers: {}, data: toBase64(bytes) })
    expect((await post()).data).toEqual(bytes)
    expect(plugins.request.mock.calls[0]![0]).toMatchObject({
      data: toBase64(bytes),
      dataType: 'file',
    })
  })

  it.each([
    ['android', 'not base64!', 'not base64!'],
    ['ios', btoa('refused'), 'refused'],
  ] as const)('give the bytes of a refusal on %s', async (platform, data, text) => {
    replacePlatform(platform)
    plugins.request.mockResolvedValue({ status: 502, headers: {}, data })
    expect(new TextDecoder().decode((await post()).data as Uint8Array)).toBe(text)
  })

  it('leave a declared JSON answer as it is', async () => {
    plugins.request.mockResolvedValue({ status: 401, headers: {}, data: { code: 'AUTH_EXPIRED' } })
    expect((await post()).data).toEqual({ code: 'AUTH_EXPIRED' })
  })
})

describe('files and other apps', () => {
  const tellProgress = (url: string) => {
    const [[, tell]] = plugins.onTransferProgress.mock.calls as [[string, (about: object) => void]]
    tell({ url })
  }

  it('a download takes the place of a file only when all of it is there', async () => {
    await host.files.write('vault/a.md', 'old')
    plugins.downloadFile.mockRejectedValueOnce({ data: { httpStatus: 404, body: 'gone' } })
    const refused = host.transfer!.download('https://s/a', 'vault/a.md', {})
    await expect(refused).rejects.toThrow('HTTP download failed: 404 gone')
    expect(await host.files.readText('vault/a.md')).toBe('old')

    plugins.downloadFile.mockImplementationOnce(async ({ path }: { path: string }) => {
      await disk.write(path.replace(/^.*\/files\//, ''), 'new')
    })
    await host.transfer!.download('https://s/a', 'vault/a.md', {})
    expect(await host.files.readText('vault/a.md')).toBe('new')
  })

  it('an upload answers with the status, also when the server refuses', async () => {
    const onProgress = vi.fn()
    const upload = () => host.transfer!.upload('vault/a.md', 'https://s/a', {}, onProgress)
    plugins.uploadFile.mockImplementationOnce(async () => {
      tellProgress('https://s/another')
      tellProgress('https://s/a')
      return { responseCode: '200', headers: { ETag: '"e"' } }
    })
    expect(await upload()).toEqual({ status: 200, headers: { ETag: '"e"' } })
    expect(onProgress).toHaveBeenCalledOnce()
    plugins.uploadFile.mockRejectedValueOnce({ data: { httpStatus: 413 } })
    expect(await upload()).toEqual({ status: 413, headers: {} })
    plugins.uploadFile.mockRejectedValueOnce(new Error('no connection'))
    await expect(upload()).rejects.toThrow('no connection')
  })

  it('a second try is heard of though the first one, given up, ends meanwhile', async () => {
    const ends: (() => void)[] = []
    plugins.uploadFile.mockImplementation(
      () => new Promise((_, reject) => ends.push(() => reject(new Error('no connection')))),
    )
    const upload = (onProgress: () => void) =>
      host.transfer!.upload('vault/a.md', 'https://s/a', {}, onProgress)
    const first = upload(vi.fn())
    await expect.poll(() => ends).toHaveLength(1)
    const onProgress = vi.fn()
    void upload(onProgress)
    await expect.poll(() => ends).toHaveLength(2)
    ends[0]!()
    await expect(first).rejects.toThrow('no connection')
    tellProgress('https://s/a')
    expect(onProgress).toHaveBeenCalledOnce()
  })

  it('the viewer gets the path as the system knows it', async () => {
    await host.outside.openFile('vault/我的 slides.pptx', 'application/vnd.ms-powerpoint')
    expect(plugins.openDocument).toHaveBeenCalledWith({
      path: '/data/user/0/app.orbel/files/vault/我的 slides.pptx',
    })
  })
})
