#include "maps/tilesets/TRasterFileTilesMultLayer.h"

#include "base/TMonitorProc.h"
#include "files/markup/TGestorXML.h"
#include "files/translations/TIdiomaDef.h"

namespace {
constexpr size_t kMaxListedTiles = 10000;
}

bool TRasterFileTilesMultLayer::Abre(const TStringNomFitx& name, DString& error, bool, const char*,
                                     TMonitorProc*) {
    TItemXML root;
    return Abierto() || (TGestorXML().Lee(name, root, error) && Abre_xml(root, name, error));
}

bool TRasterFileTilesMultLayer::Abre_xml(const TItemXML& root, const TStringNomFitx& name, DString& error) {
    const auto number = [&](const char* key) { return std::max(DString(root[key]).atoi(), -INT_MAX); };
    width = number("pixelstotx");
    height = -std::abs(number("pixelstoty"));  // the first row of files is the top one
    if (const int preferred = number("preferent_layer"); preferred > 0) nivel_preferente = preferred;

    std::vector<std::unique_ptr<TRasterFileTiles>> levels;
    for (int i = 0; i < root.Numero(); i++) {
        if (root[i].Nombre != "level") continue;
        TRasterFileTiles& level = *levels.emplace_back(std::make_unique<TRasterFileTiles>(finder_));
        if (!level.Abre(root[i], name, error)) return false;
        level.Calculos0(width >> level.nlevel, -height >> level.nlevel);
        level.tilex = levels[0]->tilex, level.tiley = levels[0]->tiley;
    }
    if (levels.empty() || width <= 0 || !height) {
        error = DString("The tiled set has no size or no level: ") << name;
        return false;
    }
    if (levels[0]->nlevel != 0) {
        error = "Error in nlevel 0";
        return false;
    }
    niveles = std::move(levels);
    return true;
}

TRasterFileTiles& TRasterFileTilesMultLayer::BuscaLevel(int viewLevel) const {
    const auto found = std::find_if(niveles.rbegin(), niveles.rend(),
                                    [&](const auto& level) { return level->nlevel <= viewLevel; });
    return found == niveles.rend() ? *niveles[0] : **found;
}

bool TRasterFileTilesMultLayer::Lee_Zona_Ex(const TRectIG& source, const TRectIG& dest,
                                            TParamsSubTDib& params) {
    if (niveles.empty() || source.Ancho() <= 0 || source.Alto() <= 0) return false;
    TRasterFileTiles& level = BuscaLevel(CalculaLevelView(source, dest));

    // What lies beyond the image is left out of the answer.
    const TRectIG inside(source.left, source.top, std::min(source.right, width),
                         std::min(source.bottom, -height));
    const auto share = [](int pixels, int part, int whole) {
        return int(std::ceil(double(pixels) * part / whole));
    };
    const TRectIG filled(0, 0, share(dest.Ancho(), inside.Ancho(), source.Ancho()),
                         share(dest.Alto(), inside.Alto(), source.Alto()));
    const auto roundedUp = [&](int pixel) { return ((pixel - 1) >> level.nlevel) + 1; };
    return level.Lee_Zona_Ex({inside.left >> level.nlevel, inside.top >> level.nlevel,
                              roundedUp(inside.right), roundedUp(inside.bottom)},
                             filled, params);
}

void TRasterFileTilesMultLayer::Reset_trovat() {
    finder_.Forget();
    for (const auto& level : niveles) level->Reset_trovat();
}

int TRasterFileTilesMultLayer::RetornaNumeroNiveles() {
    if (niveles.empty() || !niveles.back()->IsNumbered()) return -1;
    return niveles.back()->nlevel + niveles.back()->niveles_reduccion + 1;
}

TSizeIG TRasterFileTilesMultLayer::GetTileSize(bool ofFiles) const {
    const TRasterFileTiles* first = FirstLevel();
    if (!first) return {};
    return ofFiles ? TSizeIG{first->filetilex, first->filetiley} : TSizeIG{first->tilex, first->tiley};
}

TSizeIG TRasterFileTilesMultLayer::GetNumTiles(bool ofFiles) const {
    const TRasterFileTiles* first = FirstLevel();
    if (!first) return {};
    if (ofFiles) return {first->fitx_nx, first->fitx_ny};
    return {first->filetilex / std::max(first->tilex, 1) * first->fitx_nx,
            first->filetiley / std::max(first->tiley, 1) * first->fitx_ny};
}

bool TRasterFileTilesMultLayer::GetTileName_Coords(const TPointIG& pixel, int level, TStringNomFitx& name,
                                                   bool check, TPointIG& tile) const {
    return level >= 0 && level < std::ssize(niveles) && niveles[size_t(level)]->PixelToCell(pixel, tile) &&
           niveles[size_t(level)]->GetTileName(name, tile.x, tile.y, check);
}

int TRasterFileTilesMultLayer::GetPixel_Level(const TPointIG& pixel) {
    TStringNomFitx name;
    TPointIG tile;
    for (int i = 0; i < std::ssize(niveles); i++)
        if (GetTileName_Coords(pixel, i, name, true, tile)) return niveles[size_t(i)]->nlevel;
    return 0;
}

void TRasterFileTilesMultLayer::GetHint_Pixel(const TPointIG& pixel, DString& text) {
    TStringNomFitx name;
    TPointIG tile;
    const bool found = GetTileName_Coords(pixel, 0, name, true, tile);
    text = "";
    if (!found && name.strlen()) text << PtrIdiomaDef->DudazUZI[306] << ": ";  // "Not installed"
    text << name.nom_fitx_ext();
}

bool TRasterFileTilesMultLayer::GetTileFileData(const TStringNomFitx& file, int& column, int& row,
                                                TRectIGd& area) const {
    const auto found = std::ranges::find_if(
        niveles, [&](const auto& level) { return level->GetTileFileData(file, column, row, area); });
    if (found != niveles.end()) area.MultiplicatePor(std::ldexp(1.0, (*found)->nlevel));
    return found != niveles.end();
}

std::vector<TStringNomFitx> TRasterFileTilesMultLayer::GetTilesNames(bool fullPaths, TMonitorProc* monitor) {
    std::vector<TStringNomFitx> names;
    if (niveles.empty()) return names;
    const std::vector<TStringNomFitx> files = finder_.FilesBelow(niveles[0]->Folder());
    TMonitorProc::Start(monitor, int(files.size()));
    for (const TStringNomFitx& file : files) {
        if (names.size() == kMaxListedTiles || (monitor && !monitor->Incre())) break;
        if (std::ranges::any_of(niveles, [&](const auto& level) { return level->IsFileMaskOk(file); }))
            names.push_back(fullPaths ? file : TStringNomFitx(file.nom_fitx_sinext()));
    }
    std::ranges::sort(names, {}, &TStringNomFitx::View);
    return names;
}

void TRasterFileTilesMultLayer::Lista_Todos_Archivos(VectorS<TStringNomFitx>& names) const {
    for (const auto& level : niveles) {
        TStringNomFitx name = level->Folder().npath();
        if (!level->IsNumbered()) level->GetTileName(name, 0, 0, false);
        names.Anyade(name);
    }
}

DString TRasterFileTilesMultLayer::GetTilesFolder() const {
    if (niveles.empty() || !niveles[0]->IsNumbered()) return {};
    return TStringNomFitx(niveles[0]->Folder().npath()).nom_fitx_ext();
}
