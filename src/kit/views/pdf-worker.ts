import 'pdfjs-dist/legacy/build/pdf.worker.mjs'

// iOS before 17.4 lacks it. Newer versions of pdfjs-dist also need `Promise.withResolvers`, which it lacks too.
if (!('transferToFixedLength' in ArrayBuffer.prototype))
  Object.assign(ArrayBuffer.prototype, {
    transferToFixedLength(this: ArrayBuffer, length: number) {
      return this.slice(0, length)
    },
  })
