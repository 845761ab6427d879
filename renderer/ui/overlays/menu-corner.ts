interface Point {
  x: number
  y: number
}

/** The menu's top left corner: at the pointer, shifted as needed to keep the menu inside the window. */
export function menuCorner(
  pointer: Point,
  menu: { width: number; height: number },
  frame: { innerWidth: number; innerHeight: number },
): Point {
  return {
    x: pointer.x + menu.width > frame.innerWidth ? frame.innerWidth - menu.width - 15 : pointer.x,
    y: pointer.y + menu.height > frame.innerHeight ? Math.max(0, frame.innerHeight - menu.height - 20) : pointer.y,
  }
}
