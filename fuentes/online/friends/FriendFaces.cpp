// The pictures of friends: their faces, and what the data tree shows.
#include "base/threads/MainThread.h"
#include "drawing/IDC.h"
#include "drawing/imagefiles/TDibIGformat.h"
#include "drawing/symbols/TCacheBMP.h"
#include "drawing/text/TPDAUIEngineFont.h"
#include "files/Warning_VarnoGPS.h"
#include "files/folders/SafePaths.h"
#include "files/folders/TFitxUtils.h"
#include "files/folders/TGestorArchivosTemporales.h"
#include "net/TThreadFileDownload.h"
#include "net/http/HttpTransfer.h"
#include "online/friends/TFriends.h"

namespace {

constexpr int kLargestSide = 8192;
constexpr long long kLargestFile = 20'000'000;
constexpr int kSmallFace = 32;  // below, a point stands for it on the map

enum Warning : int { WARNING_NoDownload = 53001, WARNING_NoIcon = 53002, WARNING_Unreadable = 53004 };

void Warn(Warning code, const DString& text) { Warning_VarnoGPS(code, text, 1); }

// Null: it is damaged, or too large for a face.
std::shared_ptr<TDibIGformat> ReadFace(const TStringNomFitx& file, DString& error) {
    auto face = std::make_shared<TDibIGformat>();
    int width = 0, height = 0, bits = 0;
    const bool small = TFitxUtils::Tamanyo_Archivo_b(file) <= kLargestFile &&
                       TDibIGformat::Lee_Cabecera_File(file, width, height, bits) && width <= kLargestSide &&
                       std::abs(height) <= kLargestSide;
    if (!small) error = "No picture, or too large a one";
    if (!small || !face->Lee(file, error) || face->EsDinamico()) return nullptr;
    face->ArreglaAlphaSiTodoZeros();
    face->DesOrienta();
    return face;
}

// On the download thread. The friend may be gone by now, or have another picture.
void FuncEndDownloadIcon(void*, TDownloadData& record, DString& error, bool done) {
    const int id = record.form.atoi();
    const std::shared_ptr<TDibIGformat> face = done ? ReadFace(record.file, error) : nullptr;
    GestorArchivosTemporales.Fin(record.file);
    if (!face) Warn(done ? WARNING_Unreadable : WARNING_NoDownload, error);
    RunOnMainThread([id, address = record.url, face] {
        TFriends* const friends = TFriends::Current();
        TFriend* const person = friends ? friends->BuscaFriendMID(id) : nullptr;
        if (person && person->icon == address) person->TakeFace(face);
    });
}

// Lays a disc with a number over a picture of 32 bits.
void PaintBadge(TDibIGyMask& picture, const TRectIG& place, const DString& number, const TColorIG& colour) {
    const int size = place.Ancho();
    IDC dc;
    TDibIG drawn;
    if (!dc.BeginPaintDib({0, 0, size, size})) return;
    dc.Clear(colour);
    dc.SetFont("Arial", size * 2 / 3);
    dc.SetTextColor(TColoresIG::White);
    TRectIG box(0, 0, size, size);
    dc.DrawTextA(number, box, TextFormat::kCenter | TextFormat::kMiddleVertical);
    if (!dc.EndPaintDib(drawn)) return;

    TDibIGyMask badge = picture;
    badge.SetAllPixels(TColorIG(0));
    const double radius = size / 2.0;
    for (int y = 0; y < size; y++)
        for (int x = 0; x < size; x++) {
            const double edge = radius - std::hypot(x + 0.5 - radius, y + 0.5 - radius);
            const int alpha = int(255 * std::clamp(edge + 0.5, 0.0, 1.0));
            badge.SetPixel(place.left + x, place.top + y, drawn.GetPixel(x, y), alpha);
        }
    picture.BitBltAlpha(badge);
}

// A copy that fits into a square and keeps its shape, with 32 bits.
TDibIGyMask Fitted(const TDibIG& picture, int size) {
    TDibIGyMask fitted;
    fitted.Asigna(picture);
    fitted.ConvertDIB_Bits(32);
    while (fitted.Width() >= 2 * size || std::abs(fitted.Height()) >= 2 * size) fitted.ReduceHalfSize();
    const int width = fitted.Width(), height = std::abs(fitted.Height()),
              larger = std::max({width, height, 1});
    DString error;
    fitted.Resize(std::max(width * size / larger, 1), std::max(height * size / larger, 1), error, true);
    return fitted;
}

}  // namespace

// ---- The face

void TFriend::ResetDib() {
    face_ = nullptr;
    download_.reset();
    faceState_ = FACE_NotTried;
    faceVersion_++;
}

void TFriend::RevisaUpdateDibCara() {
    if (face_ || !icon.strlen() || faceState_ != FACE_NotTried) return;
    if (IsWebAddress(icon.View())) return DownloadFace();
    face_ = CacheBMP->Carga_DIB_searching(PlainFileName(icon.View()), false);
    faceState_ = face_ ? FACE_Ready : FACE_Unreadable;
    if (!face_) Warn(WARNING_NoIcon, DString("Error reading icon: ") << icon);
}

void TFriend::DownloadFace() {
    faceState_ = FACE_Downloading;
    const std::string_view path = icon.View().substr(0, icon.View().find('?'));
    TStringNomFitx name = PlainFileName(path);
    name.Anyade_Ext_sinohay("jpg");
    TThreadFileDownload::GetInst()->DownLoadFile(GestorArchivosTemporales.Nuevo(name.extension().c_str()),
                                                 icon, DString() << id, FuncEndDownloadIcon, GetFriends());
}

void TFriend::TakeFace(std::shared_ptr<TDibIGformat> face) {
    download_ = std::move(face);
    face_ = download_.get();
    faceState_ = face_ ? FACE_Ready : FACE_Unreadable;
    faceVersion_++;
    if (face_) face_->nom_fitx = icon;
    Post_DatosModificados(this);
}

TDibIG* TFriend::GetDibCara(bool onMap) {
    TFriends* const friends = GetFriends();
    if (onMap && friends && friends->iconSize < kSmallFace) return CacheBMP->Carga_DIB_PuntTrack();
    RevisaUpdateDibCara();
    return face_ ? face_ : friends ? friends->GetDibStatus0() : nullptr;
}

DString TFriend::FaceOnMap(TDibIGyMask* copy) {
    constexpr int kLargest = 64;
    const TDibIG* const face = GetDibCara(true);
    if (!face) return "";
    if (copy) *copy = Fitted(*face, kLargest);
    return DString(face->nom_fitx) << "#" << faceVersion_;
}

// ---- In the data tree

DString TFriend::CalculaStatDibArbol() const {
    DString key;
    key << faceVersion_ << (face_ ? "F" : "") << int(myMode) << "," << int(hisMode)
        << (isLoading() ? "L" : "") << (isError() ? "E" : "") << (EstaConectado() ? "C" : "") << unread;
    return key;
}

TDibIG* TFriend::GetIcon(int& index, TStringNomFitx& file) {
    constexpr int kWithoutPicture = -12345, kPlainIcon = 35;
    const bool wanted = index != kWithoutPicture;
    index = kPlainIcon;
    file = "";
    TFriends* const friends = GetFriends();
    if (!wanted || !friends || !friends->GetDibStatus0()) return nullptr;
    RevisaUpdateDibCara();
    if (const DString key = CalculaStatDibArbol(); !treeIcon_ || !(key == treeIconKey_)) {
        PaintTreeIcon(*friends);
        treeIconKey_ = key;
    }
    return treeIcon_.get();
}

void TFriend::PaintTreeIcon(TFriends& friends) {
    constexpr int kMargin = 4;
    treeIcon_ = std::make_unique<TDibIGyMask>(*friends.GetDibStatus0());
    const int size = treeIcon_->Width();
    if (face_) {
        const TDibIGyMask face = Fitted(*face_, size - 2 * kMargin);
        const TPointIG corner((size - face.Width()) / 2, (size - std::abs(face.Height())) / 2);
        treeIcon_->SetAllPixels(TColoresIG::White);
        treeIcon_->SetAllAlphas(0);
        treeIcon_->StretchDIBits(TRectIG(corner, TSizeIG{face.Width(), std::abs(face.Height())}),
                                 {0, 0, face.Width(), std::abs(face.Height())}, face);
    }
    const auto add = [&](bool applies, TFriends::StatusCell cell) {
        if (applies) treeIcon_->BitBltAlpha(*friends.GetDibStatus(cell));
    };
    add(myMode >= SHARE_On, TFriends::CELL_SeesMe);
    add(hisMode >= SHARE_On, TFriends::CELL_IsSeen);
    add(myMode == SHARE_Asked, TFriends::CELL_Asks);
    add(isLoading(), TFriends::CELL_Loading);
    add(isError(), TFriends::CELL_Error);
    add(EstaConectado(), TFriends::CELL_Connected);
    const int badge = size / 2, badgeTop = size / 6;
    if (unread)
        PaintBadge(*treeIcon_, {size - badge, badgeTop, size, badgeTop + badge}, DString() << unread,
                   TColoresIG::LtRed);
}
