/** The element's place on the whole page, wherever the page is scrolled to. */
function getElementOffsetGBCR(element: Element) {
  const { top, left, width, height } = element.getBoundingClientRect()
  const { clientTop, clientLeft } = document.documentElement
  return { top: top + window.scrollY - clientTop, left: left + window.scrollX - clientLeft, width, height }
}

export const ZvDomUtilsService = { getElementOffsetGBCR }
