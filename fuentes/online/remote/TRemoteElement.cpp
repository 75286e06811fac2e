#include "online/remote/TRemoteElement.h"

#include "commands/Commands.h"
#include "drawing/bitmaps/TDibIGyMask.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TCampos.h"
#include "elements/fields/TValCampo.h"
#include "elements/filetypes/FileTypes.h"
#include "files/Warning_VarnoGPS.h"
#include "files/translations/TIdiomaDef.h"
#include "net/http/HttpTransfer.h"
#include "online/remote/TRemoteData.h"
#include "settings/TConfig.h"

namespace {

constexpr int kWarningNotLoaded = 46005;

// In the order of the property sheet.
constexpr TEnumCampo kDetails[] = {CAMPO_PhotoName,
                                   CAMPO_MapDescription,
                                   CAMPO_Name,
                                   CAMPO_ElementSize,
                                   CAMPO_Author,
                                   CAMPO_PictureOfAuthor,
                                   CAMPO_TrackDistance,
                                   CAMPO_TrackDistanceWithClimbs,
                                   CAMPO_TrackAverageSpeed,
                                   CAMPO_TrackPace,
                                   CAMPO_TrackAverageHeartRate,
                                   CAMPO_TrackEnergy,
                                   CAMPO_TrackTotalClimb,
                                   CAMPO_TrackDuration,
                                   CAMPO_CategoryActivity,
                                   CAMPO_CategoryRating,
                                   CAMPO_CategoryDifficulty,
                                   CAMPO_CategoryTerrain,
                                   CAMPO_CategoryCircular,
                                   CAMPO_ElementLink,
                                   CAMPO_NavElevationProfile2,
                                   CAMPO_NavPreview};

bool IsPicture(TEnumCampo field) {
    return field == CAMPO_PictureOfAuthor || field == CAMPO_NavElevationProfile2 || field == CAMPO_NavPreview;
}

DString SizeText(long long bytes) {
    constexpr long long kKb = 1024, kMb = kKb * kKb;
    if (bytes < 2 * kKb) return DString() << bytes << " bytes";
    return bytes < 2 * kMb ? DString() << bytes / kKb << " KB" : DString() << bytes / kMb << " MB";
}

int32_t StoredUnits(double degrees) {
    return int32_t(std::clamp(degrees, -180.0, 180.0) * 2147483648.0 / 360);
}

}  // namespace

TRemoteElement::TRemoteElement(RemoteBranch& parent, const RemoteEntry& listed)
    : TListElement(&parent, listed, OBJ_Remote), branch_(parent) {}

void TRemoteElement::GetExtraData(bool inList) {
    DString error;
    if (!detailsObtained_)
        detailsObtained_ =
            branch_.client.GetDataDetails(branch_.ProviderId(), entry.id, *this, inList, error);
}

bool TRemoteElement::Modifica_Campo_Global2(TEnumCampo field, TValCampo& value, DString&) {
    if (field == CAMPO_CoordLatitude)
        position_.lat = StoredUnits(value.valor);
    else if (field == CAMPO_CoordLongitude)
        position_.lon = StoredUnits(value.valor);
    else if (field == CAMPO_ElementSize)
        size_ = std::llround(value.valor);
    else if (field == CAMPO_CategoryCircular)
        circular_ = value.valor != 0;
    else if (value.texto.strlen() && IsPicture(field))
        pictures_[field].Fetch(*this, value.texto);
    else if (value.texto.strlen())
        texts_[field] = value.texto;
    return false;
}

DString TRemoteElement::Text(TEnumCampo field) const {
    if (field == CAMPO_ElementSize && size_ >= 0) return SizeText(size_);
    if (field == CAMPO_CategoryCircular && circular_ >= 0) {
        DString answer = circular_ ? PtrIdiomaDef->Windows.Yes.c_str() : PtrIdiomaDef->Windows.No.c_str();
        answer.Elimina_Umpersand();
        return answer;
    }
    const auto found = texts_.find(field);
    return found == texts_.end() ? DString() : found->second;
}

TDibIG* TRemoteElement::Picture(TEnumCampo field) const {
    const auto found = pictures_.find(field);
    return found == pictures_.end() ? nullptr : found->second.Get();
}

bool TRemoteElement::Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo& p) {
    if (!std::ranges::count(kDetails, field)) return false;
    GetExtraData(p.lists);
    if (!detailsObtained_) return false;
    value.dib = Picture(field);
    value.texto = Text(field);
    if (!IsPicture(field)) value.tipo = kTextValue;
    return true;
}

void TRemoteElement::Obten_Campos_Props(TCampos& fields) {
    GetExtraData(false);
    for (const TEnumCampo field : kDetails)
        if (Text(field).strlen() || Picture(field)) fields.Anyade(field);
}

DString TRemoteElement::DescriptionFields() const { return Config->Campos.Fields_List_RemoteElement.d_str(); }

TListElement::Icon TRemoteElement::StockIcon() const {
    constexpr std::pair<TTipoObjetoGPS, Icon> kIcons[] = {{OBJ_Track, ICON_Track},
                                                          {OBJ_Exchange, ICON_Track},
                                                          {OBJ_Route, ICON_Route},
                                                          {OBJ_Map, ICON_Map},
                                                          {OBJ_WaypointFile, ICON_Waypoints},
                                                          {OBJ_ElevationModel, ICON_Elevations},
                                                          {OBJ_Workspace, ICON_Workspace}};
    TTipoObjetoGPS kind = OBJ_None;
    for (const DString& name : {entry.name, entry.id, Text(CAMPO_Name)})
        if (kind == OBJ_None) kind = TipoExtension(name, OBJ_None, TA_None, true);
    for (const auto& [known, icon] : kIcons)
        if (known == kind) return icon;
    return ICON_File;
}

int TRemoteElement::SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS flags, int) {
    if (flags & (CME_Tree | kMenuOfPage)) menu.Anyade_Comanda(CMD_ShowFile, true);
    if (!(flags & CME_OnlyElement)) menu.Anyade_Comanda(CMD_Properties);
    if (const DString page = Text(CAMPO_ElementLink); IsWebAddress(page.View()))
        menu.Anyade_Comanda(CMD_WebBrowser, false, PtrIdiomaDef->Menu[1186], page);  // "Open its web page"
    return menu.Numero();
}

bool TRemoteElement::Load() {
    DString error;
    if (branch_.client.DownloadFiles(branch_.ProviderId(), entry.id, error, this)) return true;
    Warning_VarnoGPS(kWarningNotLoaded, error, 1);
    return false;
}

bool TRemoteElement::UnLoad() {
    bits.visible = false;
    return !loaded || loaded->UnLoad();
}

void TRemoteElement::Visible_Modificado() { loaded ? UnLoad() : Load(); }
