#include "maps/tilesets/TRasterFileTiles.h"

#include "base/TRegistroUsuario.h"
#include "drawing/imagefiles/TDibIGformat.h"
#include "files/Warning_VarnoGPS.h"
#include "files/markup/TItemXML.h"
#include "files/translations/TIdiomaDef.h"
#include "maps/tilesets/TileFinder.h"

namespace {

constexpr size_t kOpenFiles = 4;
constexpr int kRowFirstOrder = 2, kSmallestReducedTile = 32, kMaxLevel = 30, kMaxCellSide = 8192;
constexpr int kWarningWrongSize = 52001;

}  // namespace

TRasterFileTiles::TRasterFileTiles(TileFinder& finder) : finder_(finder) {}
TRasterFileTiles::~TRasterFileTiles() = default;

bool TRasterFileTiles::Abre(const TItemXML& level, const TStringNomFitx& description, DString& error) {
    const std::pair<const char*, int&> numbers[] = {{"nlevel", nlevel},
                                                    {"filetilex", filetilex},
                                                    {"filetiley", filetiley},
                                                    {"tilex", tilex},
                                                    {"tiley", tiley},
                                                    {"tx0", tx0},
                                                    {"ty0", ty0},
                                                    {"dtx", dtx},
                                                    {"dty", dty}};
    for (const auto& [key, value] : numbers) value = DString(level[key]).atoi();
    rowFirst_ = DString(level["txyorder"]).atoi() == kRowFirstOrder;
    if (nlevel < 0 || nlevel > kMaxLevel || std::min({filetilex, filetiley, tilex, tiley}) < 0 ||
        std::max(tilex, tiley) > kMaxCellSide) {
        error = DString("Wrong sizes in a level of ") << description;
        return false;
    }

    DString presence = level["matrixEx"];
    if (int length = 0; presence.SacaHex(length))
        matrixEx.assign(presence.c_str(), presence.c_str() + length);

    filename = level["filename"];
    TStringNomFitx path = filename;
    path.Arregla_dir_carac();
    if (!dtx && !dty) {
        patron.SetPlain(path.View());
    } else if (!patron.Parse(path.View())) {
        error = DString("The file name pattern needs two numbers: ") << filename << " in " << description;
        return false;
    }
    if (!path.Path_Absoluto()) patron.PutInFront(description.Obten_Carpeta().View());

    if (std::min(filetilex, tilex) >= kSmallestReducedTile) {
        limite_reduccion = std::max(filetilex / tilex, 1);
        niveles_reduccion = std::has_single_bit(unsigned(limite_reduccion))
                                ? std::countr_zero(unsigned(limite_reduccion))
                                : 0;
    }
    return true;
}

void TRasterFileTiles::Calculos0(int width, int height) {
    if (!filetilex) filetilex = width;
    if (!filetiley) filetiley = height;
    if (filetilex > 0 && filetiley > 0) fitx_nx = width / filetilex, fitx_ny = height / filetiley;
    if (8 * std::ssize(matrixEx) < 1LL * fitx_nx * fitx_ny) matrixEx.clear();
}

// ---- Names

bool TRasterFileTiles::PixelToCell(const TPointIG& pixel, TPointIG& tile) const {
    if (filetilex <= 0 || filetiley <= 0 || pixel.x < 0 || pixel.y < 0) return false;
    tile = {(pixel.x >> nlevel) / filetilex, (pixel.y >> nlevel) / filetiley};
    return true;
}

bool TRasterFileTiles::ExisteTile(int column, int row) const {
    if (matrixEx.empty() || column >= fitx_nx || row >= fitx_ny) return true;  // a partial one has no bit
    const size_t bit = size_t(column) + size_t(row) * size_t(fitx_nx);
    return column >= 0 && row >= 0 && matrixEx[bit / 8] >> bit % 8 & 1;
}

bool TRasterFileTiles::GetTileName(TStringNomFitx& name, int column, int row, bool check) const {
    const long long x = 1LL * column * dtx + tx0, y = 1LL * row * dty + ty0;
    name = (rowFirst_ ? patron.Name(y, x) : patron.Name(x, y)).c_str();
    return !check || (ExisteTile(column, row) && finder_.Find(name));
}

TStringNomFitx TRasterFileTiles::Folder() const {
    return TStringNomFitx(patron.Start().c_str()).Obten_Carpeta();
}

bool TRasterFileTiles::IsFileMaskOk(const TStringNomFitx& file) const {
    const DString start = TStringNomFitx(patron.Start().c_str()).nom_fitx_ext();
    return file.es_extension(TStringNomFitx(filename).extension()) &&
           (!start.strlen() || !Dstrncmpi(file.nom_fitx_ext(), start, start.strlen()));
}

bool TRasterFileTiles::GetTileFileData(const TStringNomFitx& file, int& column, int& row,
                                       TRectIGd& area) const {
    int x, y;
    if (!IsNumbered() || !patron.ReadNumbers(file.nom_fitx_ext().View(), x, y)) return false;
    if (rowFirst_) std::swap(x, y);
    column = SaturateInt((int64_t{x} - tx0) / dtx), row = SaturateInt((int64_t{y} - ty0) / dty);
    area = {vector2D(double(column) * filetilex, double(row) * filetiley),
            TSizeIGd{double(filetilex), double(filetiley)}};
    return true;
}

// ---- Reading

std::shared_ptr<TRasterFileTiles::TDibIGTileFitx> TRasterFileTiles::AbreFitxTile(const TPointIG& tile,
                                                                                 const TStringNomFitx& name) {
    std::shared_ptr<TDibIGTileFitx> file, closing;  // closed without the lock
    {
        const std::lock_guard lock(crit_nivel);
        const auto known = std::ranges::find_if(tiles, [&](const auto& open) { return open->tile == tile; });
        if (known != tiles.end()) {
            file = *known;
            tiles.erase(known);
        } else {
            file = std::make_shared<TDibIGTileFitx>();
            file->tile = tile;
        }
        tiles.push_front(file);
        if (tiles.size() > kOpenFiles) {
            closing = std::move(tiles.back());
            tiles.pop_back();
        }
    }
    std::call_once(file->opening, [&] {
        auto image = std::make_unique<TDibIGformat>();
        DString error;
        // A set among its own files would never end.
        if (name.es_extension("rtile") || name.es_extension("rmapt") ||
            !image->Lee(name, error, nullptr, "/nocache /forcetiles"))
            return;
        if (EsModoProto() && nlevel == 0 && image->Width() != filetilex &&
            std::abs(image->Height()) != filetiley)
            Warning_VarnoGPS(kWarningWrongSize, DString("Wrong rtile size: ") << name, 1);
        image->SetYDirection(false);
        if (image->EsDinamico() || image->FragmentaEnCeldas()) file->imagen = std::move(image);
    });
    return file;
}

bool TRasterFileTiles::Lee_Zona_Ex(const TRectIG& source, const TRectIG& dest, TParamsSubTDib& params) {
    params.texto_error = " ";  // a tile that isn't there is no error to show
    if (filetilex <= 0 || filetiley <= 0 || source.left < 0 || source.top < 0 || dest.Ancho() <= 0 ||
        float(source.Ancho() - 1) / float(dest.Ancho()) > float(limite_reduccion))
        return false;
    const TPointIG tile(source.left / filetilex, source.top / filetiley);
    TStringNomFitx name;
    if (!GetTileName(name, tile.x, tile.y, true)) return false;

    const std::shared_ptr<TDibIGTileFitx> file = AbreFitxTile(tile, name);
    if (!file->imagen) {
        params.texto_error = PtrIdiomaDef->DudazUZI[253];  // "The format is not supported"
        return false;
    }
    TRectIG part = source;
    part.Desplaza(-tile.x * filetilex, -tile.y * filetiley);
    if (file->imagen->Height() > 0) part.FlipaY(file->imagen->Height());
    TRectIG there = part;
    there.ClipWith({0, 0, file->imagen->Width(), std::abs(file->imagen->Height())});
    if (there.Ancho() <= 0 || there.Alto() <= 0) return false;  // the last files of a set may be smaller

    params.texto_error = "";
    TParamsSubTDib inFile;
    inFile.dib = params.dib;
    inFile.monitor = params.monitor;
    inFile.multithread = inFile.usar_madre = false;
    const bool read = file->imagen->largeImage->Lee_Zona_Ex(part, dest, inFile);
    params.pintado = inFile.pintado;
    params.texto_error = inFile.texto_error;
    return read;
}

void TRasterFileTiles::Reset_trovat() {
    std::deque<std::shared_ptr<TDibIGTileFitx>> closing;
    const std::lock_guard lock(crit_nivel);
    closing.swap(tiles);
}
