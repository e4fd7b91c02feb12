import Pellar.Themes

// A symbol by its name, to stand beside text of the same size: Symbol { name: "folder.fill"; size: 12; weight: Font.Medium }
SymbolDrawing {
    color: Theme.ink
}
