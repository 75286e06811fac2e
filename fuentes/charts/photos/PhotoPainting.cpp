// Photos on the map, as thumbnails or as icons, and which of them lies under the mouse.
#include <ranges>

#include "canvas/IDCcoord.h"
#include "canvas/PlainGround.h"
#include "charts/photos/TFotos.h"
#include "drawing/symbols/TCacheBMP.h"
#include "drawing/text/TPDAUIEngineFont.h"
#include "settings/TConfig.h"

namespace {

// Bits, so both may be set at once; `PaintAt` then lets `Selected` choose the colour of the frame.
enum Selection : unsigned { Selected = 1, Pointed = 2 };
enum ThumbnailSetting { Medium = 2, Small = 3 };
constexpr int kMediumWidth = 64, kSmallWidth = 32, kNarrowest = 6;
constexpr int kIconReach = 15, kFrameWidth = 2, kSelectionWidth = 3, kTransparentText = 4;
constexpr size_t kCrowd = 200;  // from so many in sight on, those that others cover are left out

// Cuts the fractions off, so a size never grows by rounding: 59 at a scale of 1.25 gives 73.
TSizeIG Scaled(const TSizeIG& size, float scale) {
    return {int(float(size.cx) * scale), int(float(size.cy) * scale)};
}

TRectIG Centred(const TPointIG& centre, const TSizeIG& size) {
    return {TPointIG(centre.x - size.cx / 2, centre.y - size.cy / 2), size};
}

void WriteName(IDCcoord& dc, const TStringNomFitx& file, const TRectIG& picture) {
    if (!Config->Fotos.Pinta_Nom_Fotos) return;
    const DString name = file.nom_fitx_sinext();
    dc.SetFont(Config->Balizas.Fuente.f());
    dc.SetTextColor(uint32_t(Config->Balizas.Color.GetValor()));
    dc.SetBkMode(kTransparentText);
    const TSizeIG size = dc.GetTextExtent(name);
    TRectIG box(TPointIG(picture.Centro().x - size.cx / 2, picture.bottom), size);
    dc.DrawTextA(name, box, TextFormat::kCenter);
}

// Returns the box that the icon covers, under which the caller writes the name. If the bitmap
// can't be loaded, the box shrinks to the centre, so the name still has a place.
TRectIG PaintIcon(IDCcoord& dc, const TPointIG& centre, unsigned selection) {
    if (selection) {
        dc.SetPen(TColoresIG::LtRed);
        dc.SetBrush(TColoresIG::LtRed);
        dc.CircleSolid(centre, 12 * dc.screen_scale);
        dc.SetPen(TColoresIG::Black);
    }
    if (selection & Selected)
        for (const float radius : {12.f, 10.f, 8.f}) dc.Circle(centre, radius * dc.screen_scale);
    const TDibIGyMask* const icon = CacheBMP->Carga_DIB_symbols_internal("foto.bmp");
    if (!icon) return {centre, centre};
    // The height of a DIB is negative when its rows run from the top down.
    const TSizeIG size{icon->Width(), std::abs(icon->Height())};
    const TRectIG box = Centred(centre, Scaled(size, dc.screen_scale));
    dc.StretchDIBits_Mask(box, {TPointIG(0, 0), size}, *icon);
    return box;
}

// What the view shows, with room for pictures that reach into it.
IndexBox AreaInSight(const IDCcoord& dc) {
    // Half the view's width or height is added on each side: a view from 10 to 14 degrees east
    // looks up photos from 8 to 16. A view across the 180th meridian has its east below its west,
    // so `dx` is negative; it then takes all longitudes, as does one whose margin passes that
    // meridian. `InSight` drops the surplus later by pixels.
    constexpr double kMargin = 0.5;
    const TRectCoordf& seen = dc.visible_rect;
    if (!seen.Lleno()) return {-360, -90, 360, 90};
    const double dx = (seen.e - seen.w) * kMargin, dy = (seen.n - seen.s) * kMargin;
    const bool wraps = dx < 0 || seen.w - dx < -180 || seen.e + dx > 180;
    return {wraps ? -360 : seen.w - dx, seen.s - dy, wraps ? 360 : seen.e + dx, seen.n + dy};
}

}  // namespace

// ---- One photo

TSizeIG TFoto::SizeOnMap(float screenScale) const {
    if (!Config->Fotos.Pinta_thumbnail) return Scaled({2 * kIconReach + 2, 2 * kIconReach + 2}, screenScale);
    const TSizeIG own = thumbnail.Size();
    // A width of 0 tells `InSight` to leave the photo out, so one without a usable thumbnail isn't
    // painted as long as thumbnails are on.
    if (own.cx < kNarrowest) return {0, 0};
    const int setting = Config->Fotos.Thumbnail;
    const int widest = setting == Medium ? kMediumWidth : setting == Small ? kSmallWidth : own.cx;
    // Shrinks in steps of a tenth until the width fits, so the result may be below the limit. With
    // the medium setting, 80 x 60 goes 80, 72, 65, 59 and ends as 59 x 44. Any other setting than
    // the two named keeps the thumbnail's own width.
    int width = own.cx;
    while (width > widest) width = int(width / 1.1);
    return Scaled({width, own.cy * width / own.cx}, screenScale);
}

void TFoto::PaintAt(IDCcoord& dc, const TPointIG& centre, unsigned selection) {
    if (!Config->Fotos.Pinta_thumbnail || dc.miniature)
        return WriteName(dc, nombre, PaintIcon(dc, centre, selection));
    const TSizeIG size = SizeOnMap(dc.screen_scale);
    const TDibIG* const picture = thumbnail.Picture(size);
    // Without a picture there is neither a frame nor a name.
    if (!picture) return;
    const TRectIG box = Centred(centre, size);
    dc.SetHalftoneMode(false);
    dc.StretchDIBits(box, {TPointIG(0, 0), size}, *picture);
    if (selection)
        dc.SetPen(selection & Selected ? TColoresIG::LtRed : TColoresIG::LtBlue,
                  int(kSelectionWidth * dc.screen_scale));
    else
        dc.SetPen(TColoresIG::Black, int(kFrameWidth * dc.screen_scale));
    dc.Rectangle_Vacio(box);
    WriteName(dc, nombre, box);
}

void TFoto::Pinta_Elemento(IDCcoord& dc, TParamsSubTDib*, TTElementoGPS_Sels* sels) {
    TPointIG centre;
    if (!Tiene_Coordenadas() || !dc.cvar(ShownOverGround(dc, position), centre)) return;
    dc.Desactiva_Matrix4x4_OpenGL();
    PaintAt(dc, centre, sels ? sels->flags_pintar : 0);
}

void TFoto::Pinta_Drag(IDCcoord& dc, const TPointIG& mouse, int, int) {
    TPointIG centre;
    if (!Tiene_Coordenadas() || !dc.cvar(ShownOverGround(dc, position), centre)) return;
    dc.SetPen(TColoresIG::Black);
    dc.Line(centre, mouse);
}

// ---- A folder

// In the order of the list. Of a crowd, only the uppermost one in each cell of a grid that moves with the
// map.
std::vector<TFotos::Shown> TFotos::InSight(IDCcoord& dc) {
    // Built when first needed, from the photos that have a place. The ids are positions in
    // `photos_`, so the index holds only while that list and the places in it stay as they are.
    if (!index_) {
        std::vector<BoxIndex::Entry> places;
        for (size_t i = 0; i < photos_.size(); i++)
            if (const TPuntoCoord& p = photos_[i]->position; p.Rellenado())
                places.push_back({IndexBox::Around(p.Lon(), p.Lat()), i});
        index_.emplace().Build(places);
    }
    std::vector<Shown> shown;
    TSizeIG largest{1, 1};
    for (const BoxIndex::Id i : index_->TouchingSorted(AreaInSight(dc))) {
        TFoto& photo = *photos_[i];
        const TSizeIG size = photo.SizeOnMap(dc.screen_scale);
        TPointIG centre;
        // The index was asked for a wider area in degrees; this is the exact test, in pixels, of
        // whether the picture reaches into the window.
        if (!size.cx || !dc.cvar(ShownOverGround(dc, photo.position), centre) ||
            !Centred(centre, size).Touches(dc.GetClientRect()))
            continue;
        shown.push_back({&photo, centre});
        largest = {std::max(largest.cx, size.cx), std::max(largest.cy, size.cy)};
    }
    if (shown.size() < kCrowd) return shown;

    constexpr double kOverlap = 0.75;
    // A little smaller than the largest picture, so that neighbours may overlap: 64 x 48 gives
    // cells of 36 pixels. As `largest` starts at 1 x 1, the divisions below never meet a zero.
    const double cell = std::min(largest.cx, largest.cy) * kOverlap;
    TPointIG origin(0, 0);
    // The grid starts at the south-west corner of all places instead of the window's corner.
    // Otherwise photos would appear and vanish as the map is moved.
    if (IndexBox all; index_->Bounds(all)) dc.cvar(TPuntoCoord(TPuntoGrados(all.minX, all.minY)), origin);
    std::unordered_set<int64_t> taken;
    std::vector<Shown> uppermost;
    // Goes from the last one, which is painted on top, to the first: whoever claims a cell first
    // keeps it. `floor` matters left of or above the origin, where a cast alone would put -0.3 and
    // 0.3 into the same cell 0.
    for (auto one = shown.rbegin(); one != shown.rend(); ++one) {
        const auto column = int64_t(std::floor((double(one->centre.x) - origin.x) / cell));
        const auto row = int64_t(std::floor((double(one->centre.y) - origin.y) / cell));
        // Column and row in one number: column 2, row 5 gives 2 * 2147483647 + 5. Cells stay
        // distinct as long as rows are far smaller than that factor.
        if (taken.insert(column * INT32_MAX + row).second) uppermost.push_back(*one);
    }
    // Back to the order of painting.
    std::ranges::reverse(uppermost);
    return uppermost;
}

void TFotos::Pinta(IDCcoord& dc) {
    if (!bits.visible) return;
    // `painted_` is what `Localiza_Foto` searches, so a print, an export or a miniature must not
    // replace what the screen shows.
    const bool onScreen = !dc.miniature && !dc.IsPrinter() && !dc.IsExportBMP();
    if (onScreen) painted_.clear();
    for (const auto& [photo, centre] : InSight(dc)) {
        dc.Desactiva_Matrix4x4_OpenGL();
        photo->PaintAt(dc, centre, 0);
        if (onScreen) painted_.push_back(photo);
    }
    for (const auto& folder : folders_) folder->Pinta(dc);
}

// Being selected or pointed at changes nothing in it.
void TFotos::Pinta_Elemento(IDCcoord& dc, TParamsSubTDib*, TTElementoGPS_Sels* sels) {
    if (!sels || !sels->flags_pintar) Pinta(dc);
}

// Searches against the order of painting, so that the uppermost photo wins: sub-folders first, as
// `Pinta` paints them last, then its own photos from the last to the first. Photos left out of a
// crowd are not in `painted_` and can't be hit. The position is converted anew, with the view as
// it is now.
TFoto* TFotos::Localiza_Foto(IDCcoord& dc, const TPointIG& pixel) {
    if (!bits.visible) return nullptr;
    for (auto folder = folders_.rbegin(); folder != folders_.rend(); ++folder)
        if (TFoto* photo = (*folder)->Localiza_Foto(dc, pixel)) return photo;
    for (auto photo = painted_.rbegin(); photo != painted_.rend(); ++photo) {
        const TSizeIG size = (*photo)->SizeOnMap(dc.screen_scale);
        TPointIG centre;
        if (dc.cvar(ShownOverGround(dc, (*photo)->position), centre) &&
            std::abs(pixel.x - centre.x) < size.cx / 2 && std::abs(pixel.y - centre.y) < size.cy / 2)
            return *photo;
    }
    return nullptr;
}
