/*
 * Paints the tracks of a view, and keeps the lines of those at rest as a picture once drawing them
 * took enough vertices. Paint compares a key of what shapes the lines; if it is unchanged, Follow
 * shifts the picture and draws the strips that came into sight, else Survey lists the tracks anew
 * and the whole is drawn. Draw shares a strip out among threads, and DrawBand paints each band
 * through LinePainter on two Sheets and merges them into ink. LayOver then puts the ink on the
 * target, before the waypoints and the tracks painted singly.
 */
#include "tracks/painting/TrackLayer.h"

#include "base/threads/Parallel.h"
#include "canvas/IDCcoord.h"
#include "drawing/software/PixelRows.h"
#include "drawing/software/RowBands.h"
#include "drawing/software/TRasterizerZKV.h"
#include "elements/colours/TColorVariableParams.h"
#include "settings/TConfig.h"
#include "tracks/TrackCache.h"
#include "tracks/painting/LinePainter.h"
#include "waypoints/TBaliza.h"

namespace {

using Item = TrackLayer::Item;
using Pixels = std::vector<uint32_t>;

constexpr uint32_t kBlack = 0, kWhite = 0xFFFFFF;
constexpr double kDetailDrift = 1.25;  // panning far north or south changes the detail that a map needs
constexpr int kLeastBand = 64;         // pixels of a strip's length for one thread ...
constexpr int kLeastArea = 100'000;    // ... and of its area
constexpr int kWidestLine = 100;       // pixels beside a track that it may reach

// A piece of paper for one band of the picture, at the scale of a view. It is larger than the band, because a
// line that is cut at its edge shifts a little.
class Sheet : public IDCcoord {
public:
    static constexpr int kRim = 48;

    Sheet(const IDCcoord& view, const TRectIG& band, uint32_t colour)
        : scale_(view.Escala()), band_(band), stride_(band.Ancho() + 2 * kRim) {
        // A former room keeps its capacity, so refilling it mostly needs no new memory. The list
        // belongs to the thread, hence no lock.
        if (!spare_.empty()) pixels_ = std::move(spare_.back()), spare_.pop_back();
        pixels_.assign(size_t(stride_) * (band.Alto() + 2 * kRim), colour);
        screen_scale = view.screen_scale;
        avoid_color = view.avoid_color;
        width = float(stride_), height = float(band.Alto() + 2 * kRim);
        raster_.Init16(stride_, int(height), 0, pixels_.data());
        BeginPaintRasterizer(&raster_);
    }
    ~Sheet() override {
        // Painting has to end while the raster's pixels still exist; after that their room may
        // move to the spare list.
        EndPaint();
        if (pixels_.size() <= kMostSpare) spare_.push_back(std::move(pixels_));
    }
    double Escala() const override { return scale_; }

    const uint32_t* Row(int row) const { return &pixels_[size_t(row + kRim) * stride_ + kRim]; }

private:
    // The rooms of former strips, for the next picture of a map that is pushed.
    static thread_local std::vector<Pixels> spare_;
    static constexpr size_t kMostSpare = 1 << 17;

    double scale_;
    TRectIG band_;
    int stride_;
    Pixels pixels_;
    TRasterizerZKV16s raster_;
};

thread_local std::vector<Pixels> Sheet::spare_;

// Dashes would not meet at the seams.
bool Rests(const Item& item) {
    const TVolGPS& track = *item.track;
    const TDatosPintarTrack& request = item.request;
    // KeyOf leaves out the style, the colour and the start and end positions, because requests
    // that set them are turned away here. Whoever admits one must add it to the key.
    return track.bits.visible && track.NumeroPuntos() && !track.en_vivo && !track.descargando &&
           !track.Cache().in_job && track.estilo_linea == 0 && request.estilo <= 0 && !request.color &&
           request.inicio < 0 && request.fin < 0 && !(request.resalte & TDatosPintarTrack::kNavigated);
}

// The lines of such a track may lie in the picture as well; Paint then paints the track once more
// on top, with its marks.
bool Highlighted(const TDatosPintarTrack& request) {
    return request.resalte || request.con_puntos || request.subtrack_inicio >= 0 ||
           request.marcar_seleccionados;
}

// All that the picture depends on, but for the view.
std::vector<double> KeyOf(const IDCcoord& dc, std::span<const Item> items) {
    const auto& tracks = Config->Tracks;
    std::vector<double> key{dc.screen_scale, double(dc.avoid_color.color)};
    for (int setting : std::initializer_list<int>{
             Config->Campos.Colorear, tracks.TrackLegMode, tracks.Modo_Pintar_Puntos_Track,
             tracks.Ignore_Error_Points2, tracks.DrawTrackArrows, tracks.ShowWindArrows,
             tracks.Altitude_Mode_Baro_GPS_2, int(tracks.Slope_Distance_To_Use)})
        key.push_back(setting);
    const TColorVariableParams* scale = nullptr;
    for (const auto& [track, request] : items) {
        key.insert(key.end(), {double(track->Version()), double(track->NumeroPuntos()),
                               double(track->color.color), double(track->ancho), track->ancho_metros,
                               double(request.grosor), double(request.grosor_extra), request.grosor_metros,
                               double(request.alfa), double(request.antialias), double(!track->color_scale)});
        // Neighbours that share a scale list its stops once: scales A, A, B give the stops of A
        // and then of B. The stops go in by value, so an edited scale changes the key too.
        if (!track->color_scale || std::exchange(scale, track->color_scale) == track->color_scale) continue;
        for (const TColorDeg& stop : scale->degradado)
            key.insert(key.end(), {stop.Value(), double(stop.color.color)});
    }
    return key;
}

// Of a pixel that was drawn on black and on white; the green tells what shows through.
uint32_t Ink(uint32_t on_black, uint32_t on_white) {
    // Without a line green is 0 and 255, so 255 shows through and the ink is 0. An opaque line has
    // equal greens and gets 255 as its highest byte; greens of 100 and 227 give 255 - 127 = 128.
    // The colour stays as drawn on black, already weakened by its opacity, and a negative
    // difference from rounding counts as 0.
    const int through = int(on_white >> 8 & 255) - int(on_black >> 8 & 255);
    return through == 255 ? 0 : uint32_t(255 - std::max(through, 0)) << 24 | (on_black & kWhite);
}

// The counters run on from one painting to the next, so Paint takes the difference of two sums.
long long PaintedVertices(std::span<const Item> items) {
    long long count = 0;
    for (const Item& item : items) count += item.track->Cache().painted_vertices;
    return count;
}

}  // namespace

// The lines are drawn twice, on black and on white. The first are their colours, and the difference is what
// shows through them: it becomes the highest byte, 0 where there is no line.
//
// The picture begins anywhere in its pixels and goes on at their start, so it is pushed without moving them.
struct TrackLayer::Picture {
    // What a strip needs to know of each track, and each picture of its points, side by side: the tracks
    // themselves lie scattered in memory.
    struct Track {
        TrackBox box;
        // INT_MAX: the track is not tested against the band.
        int reach;  // pixels beside the box
    };
    struct Waypoint {
        int track, point;
    };

    std::vector<double> key;
    std::vector<Track> tracks;
    std::vector<Waypoint> waypoints;
    std::shared_ptr<const ScreenTransform> view;  // when it was begun
    TPointIG shift;                               // since then
    Pixels ink;
    size_t begin = 0;  // of the first row

    const TRectIG& Whole() const { return view->Area(); }
    bool Follow(const IDCcoord& dc, const ScreenTransform& now, std::span<const Item> items);
    void Scroll(const TPointIG& by);
    void Draw(const IDCcoord& dc, const TRectIG& strip, std::span<const Item> items);
    void DrawBand(const IDCcoord& dc, const TRectIG& band, std::span<const Item> items);
    void Survey(const IDCcoord& dc, std::span<const Item> items);
    void LayOver(TRasterizerZKV16s& target) const;

    // Calls use(pixels, x, count) for that part of a row, in one or two pieces.
    template <class Self, class Use>
    static void Row(Self& self, int y, int left, int right, const Use& use) {
        // The pixels form a ring. With 5000 of them, a width of 100 and begin at 4950, row 0 from
        // 20 to 80 starts at 4970: 30 pixels up to the end, then 30 more from index 0 for x = 50
        // onwards.
        const size_t at = (self.begin + size_t(y) * self.Whole().right + left) % self.ink.size();
        const int first = int(std::min(size_t(right - left), self.ink.size() - at));
        use(self.ink.data() + at, left, first);
        if (first < right - left) use(self.ink.data(), left + first, right - left - first);
    }
};

void TrackLayer::Picture::Survey(const IDCcoord& dc, std::span<const Item> items) {
    constexpr int kReachInWidths = 5, kSymbols = 40;
    tracks.clear(), waypoints.clear();
    for (const auto& [track, request] : items) {
        const BoxTree& boxes = track->Boxes();
        const double width = std::max(track->ancho, request.grosor) + std::max(request.grosor_extra, 0);
        const bool by_metres = track->ancho_metros > 0 || request.grosor_metros > 0;
        // A width of 20 at scale 1 reaches 5 * 20 + 40 = 140 pixels, and one of 4 gets the least,
        // 100. A width in metres has no such bound, because this survey outlives changes of the
        // view's scale.
        tracks.push_back(
            {boxes.Root(),
             by_metres
                 ? INT_MAX
                 : std::max(kWidestLine, TruncInt(kReachInWidths * width * dc.screen_scale) + kSymbols)});
        // Runs whose box lacks the waypoint flag are passed over whole, so long tracks with few
        // waypoints cost little.
        boxes.Walk(
            0, track->NumeroPuntos() - 1,
            [](const TrackBox& box, int, int) { return (box.flags & TrackBox::kWaypoint) != 0; },
            [&](const TrackBox&, int first, int last) {
                for (int i = first; i <= last; i++)
                    if (track->puntos[i].Baliza()) waypoints.push_back({int(tracks.size()) - 1, i});
            });
    }
}

void TrackLayer::Picture::DrawBand(const IDCcoord& dc, const TRectIG& band, std::span<const Item> items) {
    Sheet black(dc, band, kBlack), white(dc, band, kWhite);
    IDCcoord* const sheets[] = {&black, &white};
    const TPointIG corner(Sheet::kRim, Sheet::kRim);
    // Moves the band's corner to (48, 48) on the sheet. With a shift of 10 and a band from x =
    // 300, what lay at pixel 290 of the first view moves by 10 + 48 - 300 = -242 and lands at 48.
    const ScreenTransform part = view->Shifted(shift + corner - TPointIG(band.left, band.top),
                                               {corner, TSizeIG{band.Ancho(), band.Alto()}});
    for (size_t i = 0; i < items.size(); i++) {
        const auto& [box, reach] = tracks[i];
        if (box.Empty() || (reach < INT_MAX && !part.Look(box, reach).visible)) continue;
        const Item& item = items[i];
        // A copy, because PreCalculosPintar writes to it while other threads may read the same
        // item.
        TDatosPintarTrack request = item.request;
        request.con_puntos = false;
        if (!item.track->PreCalculosPintar(request)) continue;
        LinePainter painter(*item.track, sheets, part, request);
        // That is 32 pixels, less than the rim of 48, so a piece that crosses the sheet's edge
        // ends before it gets to the band.
        painter.longest_piece = Sheet::kRim * 2 / 3;
        painter.Lines();
    }
    for (int y = band.top; y < band.bottom; y++) {
        const uint32_t* const dark = black.Row(y - band.top) - band.left;
        const uint32_t* const light = white.Row(y - band.top) - band.left;
        // Bands do not overlap, so the threads write to separate pixels of the shared ink.
        Row(*this, y, band.left, band.right, [&](uint32_t* pixels, int x, int count) {
            for (int i = 0; i < count; i++) pixels[i] = Ink(dark[x + i], light[x + i]);
        });
    }
}

void TrackLayer::Picture::Draw(const IDCcoord& dc, const TRectIG& strip, std::span<const Item> items) {
    if (strip.Ancho() <= 0 || strip.Alto() <= 0) return;
    const bool shares_icons = Config->Tracks.Modo_Pintar_Puntos_Track > 0;
    const bool across = strip.Ancho() > 2 * strip.Alto();
    const int length = across ? strip.Ancho() : strip.Alto();
    // A picture of 1920 by 1080 is worth min(1080 / 64, 2073600 / 100000) = 16 bands, before the
    // number of workers limits it. A strip of 1920 by 30 gives 0 by its area and becomes one band.
    const int worth = std::min(length / kLeastBand, strip.Ancho() * strip.Alto() / kLeastArea);
    const int bands = shares_icons ? 1 : std::clamp(worth, 1, WorkerCount());
    ParallelFor(bands, [&](size_t k) {
        const int from = length * int(k) / bands, to = length * int(k + 1) / bands;
        DrawBand(dc,
                 across ? TRectIG(strip.left + from, strip.top, strip.left + to, strip.bottom)
                        : TRectIG(strip.left, strip.top + from, strip.right, strip.top + to),
                 items);
    });
}

// What wraps round at the sides lies in the strips that are drawn anew.
void TrackLayer::Picture::Scroll(const TPointIG& by) {
    const ptrdiff_t size = std::ssize(ink);
    // Moving by (3, 2) at a width of 100 takes 203 off begin, so the old first pixel is now found
    // at x = 3, y = 2. Twice the size is added to keep the remainder from turning negative.
    begin = size_t((ptrdiff_t(begin) - ptrdiff_t(by.y) * Whole().right - by.x + 2 * size) % size);
}

// False: nothing of it can be used.
bool TrackLayer::Picture::Follow(const IDCcoord& dc, const ScreenTransform& now,
                                 std::span<const Item> items) {
    const std::optional<vector2D> move = now.MoveSince(*view);
    const auto [least, most] = std::minmax({now.PixelsPerUnit(), view->PixelsPerUnit()});
    if (!move || most > least * kDetailDrift) return false;
    // The move is measured from the first view and rounded as a whole, so errors do not add up:
    // three steps of 0.4 pixels shift by 1, where rounding them singly would give 0.
    const TPointIG by = ScreenTransform::Round(*move) - shift;
    const int width = Whole().right, height = Whole().bottom;
    if (std::abs(double(by.x)) >= width || std::abs(double(by.y)) >= height) return false;
    // Both must be up to date before Draw, which places lines by the shift and rows by begin.
    shift += by;
    Scroll(by);
    const int top = std::max(by.y, 0), bottom = height + std::min(by.y, 0);
    Draw(dc, by.y > 0 ? TRectIG(0, 0, width, top) : TRectIG(0, bottom, width, height), items);
    // The side strip leaves out the rows just drawn. At 800 by 600, a move of (10, -20) draws rows
    // 580 to 600 in full, then columns 0 to 10 of rows 0 to 580.
    Draw(dc, {by.x > 0 ? 0 : width + by.x, top, by.x > 0 ? by.x : width, bottom}, items);
    return true;
}

void TrackLayer::Picture::LayOver(TRasterizerZKV16s& target) const {
    const TRectIG& clip = target.clip;
    const int left = std::max(clip.left, 0), right = std::min(clip.right, Whole().right);
    const int top = std::max(clip.top, 0), bottom = std::min(clip.bottom, Whole().bottom);
    if (left >= right || top >= bottom) return;
    DrawInBands(top, bottom, int64_t{right - left} * (bottom - top), [&](int from, int to) {
        for (int y = from; y < to; y++)
            Row(*this, y, left, right, [&](const uint32_t* pixels, int x, int count) {
                LayInk(target.pixels + size_t(y) * target.stride + x, pixels, count);
            });
    });
}

// Defined here, where Picture is complete, as the unique_ptr needs that to delete it.
TrackLayer::TrackLayer() = default;
TrackLayer::~TrackLayer() = default;

bool TrackLayer::KeepsPicture() const { return picture_ != nullptr; }

void TrackLayer::Paint(IDCcoord& dc, std::span<Item> items) {
    const auto view = ScreenTransform::Of(dc);
    if (!view) return;
    std::vector<Item> resting;
    std::ranges::copy_if(items, std::back_inserter(resting), Rests);
    const long long vertices_before = PaintedVertices(resting);

    const TRectIG& area = view->Area();
    // The picture counts its rows from pixel (0, 0) and takes the area's right edge for its width,
    // so other areas cannot have one.
    const bool can_keep = view->Flat() && dc.rasterizer && !dc.InOpenGL() && !dc.flags && !dc.miniature &&
                          area.left == 0 && area.top == 0 && area.right > 0 && area.bottom > 0;
    if (!can_keep || last_vertices_ < min_vertices) {
        for (auto& [track, request] : items) track->Pinta(dc, request);
        // A target that cannot keep a picture leaves the kept one and its count untouched.
        if (can_keep) picture_.reset(), last_vertices_ = PaintedVertices(resting) - vertices_before;
        return;
    }

    std::vector<double> key = KeyOf(dc, resting);
    if (!picture_) picture_ = std::make_unique<Picture>();
    const bool same = picture_->key == key;
    if (!same) picture_->Survey(dc, resting);
    // A new picture has an empty key, which differs from a real one, so Follow does not run before
    // there is a view. Survey comes first, because drawing looks up the tracks by index.
    if (!same || !picture_->Follow(dc, *view, resting)) {
        picture_->key = std::move(key), picture_->view = view, picture_->shift = {};
        picture_->ink.resize(size_t(area.right) * area.bottom);
        picture_->begin = 0;
        picture_->Draw(dc, area, resting);
        last_vertices_ = PaintedVertices(resting) - vertices_before;
    }
    picture_->LayOver(*dc.rasterizer);

    // These tracks skip Pinta, so what it would have noted on them is brought up to date here.
    for (auto& [track, request] : resting) {
        if (Highlighted(request)) continue;
        if (request.guardar_pantalla) track->Calcula_pant(dc);
        track->Calcula_Puntos_Proy(uint16_t(dc.hProyeccion()));
    }
    IDCcoord* const targets[] = {&dc};
    for (const auto& [index, point] : picture_->waypoints) {
        auto& [track, request] = resting[size_t(index)];
        const TBaliza* const waypoint = track->puntos[point].Baliza();
        // Visibility is not in the key, so it is read afresh.
        if (waypoint && waypoint->bits.visible && !Highlighted(request))
            LinePainter(*track, targets, *view, request).Symbols(point, point);
    }
    for (Item& item : items)
        if (!Rests(item) || Highlighted(item.request)) item.track->Pinta(dc, item.request);
}
