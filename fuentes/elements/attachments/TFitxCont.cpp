/*
 * Works out what sort of thing an attached file is and lets that decide its icon, its row height
 * in the tree and the text of its kind field. SmellFile stores a kind in `tipo_fitx`; while that
 * is still TipoCont_Default, the tree methods go through Kind(), which works it out from the
 * extension at each call and stores nothing. The field methods read and change the same members,
 * with Campo_Global_Editable as the gate for changes.
 */
#include "elements/attachments/TFitxCont.h"

#include <algorithm>

#include "base/TRegistroUsuario.h"
#include "commands/Commands.h"
#include "drawing/imagefiles/TDibIGformat.h"
#include "drawing/symbols/TCacheBMP.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TCampos.h"
#include "elements/fields/TValCampo.h"
#include "net/http/HttpTransfer.h"

namespace {

struct KindOfExtensions {
    ETiposFitxCont kind;
    std::vector<const char*> extensions;
};
// Searched from the top, and the first row with the extension wins, so an extension should stand
// in one row only. What is in no row counts as TipoCont_Externo.
const KindOfExtensions kKindsByExtension[] = {
    {TipoCont_Foto, {"jpg", "png", "tif", "gif", "svg", "vbmp"}},
    {TipoCont_Sonido, {"wav", "mp3", "vwav", "ogg"}},
    {TipoCont_Icono3D, {"3di", "3ds"}},
    {TipoCont_Video, {"avi", "wmv", "mpg", "mpeg", "asf", "vob"}},
    {TipoCont_Html, {"htm", "html", "xhtml"}},
};

// Indexed by the number of the kind, so the order must follow ETiposFitxCont from 0 on without
// gaps.
constexpr const char* kKindNames[] = {"TipoCont_Default",      "TipoCont_Sonido", "TipoCont_Foto",
                                      "TipoCont_Logo",         "TipoCont_Exe",    "TipoCont_Icono3D",
                                      "TipoCont_Externo",      "TipoCont_Video",  "TipoCont_Logo_Grande",
                                      "TipoCont_Logo_Unknown", "TipoCont_Texto"};

// Width plus height, in pixels.
constexpr int kLargestLogo = 64, kSmallestPhoto = 300;

enum TreeIcon { ICON_Photo = 8, ICON_Object3D = 21, ICON_Sound = 22, ICON_Video = 53, ICON_OtherFile = 54 };

// Either bit is enough for the short menu, as the flags are tested with a plain `&`.
constexpr unsigned kShortMenu = 0x040 | CME_OnlyElement2;  // the places that only offer to open it
constexpr int kMovedOrCopied = 3;

}  // namespace

// The assignment of the base class isn't called, so parent and container stay those of the target.
// A new member has to be added here by hand, or Clonate loses it.
TFitxCont& TFitxCont::operator=(const TFitxCont& other) {
    nombre = other.nombre;
    accion = other.accion;
    tipo_fitx = other.tipo_fitx;
    comentario = other.comentario;
    marcador = other.marcador;
    return *this;
}

// The cast is unchecked: the caller must pass a TFitxCont as `destino` when `tipo` is
// OBJ_AttachedFile. With another type the target is left untouched.
bool TFitxCont::Clonate(TParamsClonate& p) const {
    if (p.tipo != OBJ_AttachedFile) return false;
    static_cast<TFitxCont&>(*p.destino) = *this;
    return true;
}

// Answers what the file could serve for, from its extension or stored kind; `accion` plays no
// part. The large logo needs the kind already stored, because `tipo_fitx` is read here without the
// fallback of Kind().
bool TFitxCont::EsAccion(EAccionesFitxCont action) const {
    switch (action) {
        case ATTACHMENT_ArrivalSound:
            return nombre.es_extension("wav") || nombre.es_extension("ogg") || nombre.es_extension("mp3");
        case ATTACHMENT_LargeLogo:
            return tipo_fitx == TipoCont_Logo_Grande;
        case ATTACHMENT_Open:
            return true;
        case ATTACHMENT_NavigationPicture:
            return nombre.es_extension("bmp") || nombre.es_extension("png");
        default:
            return false;
    }
}

ETiposFitxCont TFitxCont::CalculaTiposFitxCont() const {
    for (const auto& [kind, extensions] : kKindsByExtension)
        if (std::ranges::any_of(extensions, [&](const char* e) { return nombre.es_extension(e); }))
            return kind;
    return TipoCont_Externo;
}

// Tries the cheapest certain answer first: a web address goes by its extension, a local file by
// the size in its picture header, and one without a readable header by its extension again.
void TFitxCont::SmellFile() {
    int width = 0, height = 0, depth = 0;
    if (IsWebAddress(nombre.View())) {  // nothing is fetched to know it better
        tipo_fitx = CalculaTiposFitxCont();
        return;
    }
    if (TDibIGformat::Lee_Cabecera_File(nombre, width, height, depth)) {
        // Bitmaps stored from the top down have a negative height, hence the absolute value; the
        // wider type keeps it and the sum from overflowing. 32 x 32 gives 64, a logo; 64 x 48
        // gives 112, a large logo; 200 x 100 gives 300, a photo.
        const long long size = width + std::abs(static_cast<long long>(height));
        tipo_fitx = size <= kLargestLogo     ? TipoCont_Logo
                    : size >= kSmallestPhoto ? TipoCont_Foto
                                             : TipoCont_Logo_Grande;
        return;
    }
    tipo_fitx = CalculaTiposFitxCont();
    // The extension promises a picture but its header couldn't be read. GetIcon then shows it as
    // any other file instead of as a photo.
    if (tipo_fitx == TipoCont_Foto) tipo_fitx = TipoCont_Logo_Unknown;
}

// ---- Fields

void TFitxCont::Obten_Campos_Props(TCampos& fields) {
    fields.Anyade(CAMPO_Name);
    if (EsModoProto())
        for (const TEnumCampo field : {CAMPO_AttachmentAction, CAMPO_AttachmentKind, CAMPO_AttachmentMarker})
            fields.Anyade(field);
    fields.Anyade(CAMPO_Comment);
}

bool TFitxCont::Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo& p) {
    switch (field) {
        case CAMPO_Name:
            return TElementoGPS::Retorna_Val_Campo_Global2(field, value, p);
        case CAMPO_Comment:
            value.texto = comentario;
            return true;
        case CAMPO_AttachmentAction:
            value.texto = "_!!!!!!";
            return true;
        case CAMPO_AttachmentKind:
            value.valor = tipo_fitx;
            // The cast to size_t turns a negative kind into a huge number, so one comparison
            // catches both ends; a kind without a name gives an empty text.
            value.texto = size_t(tipo_fitx) < std::size(kKindNames) ? kKindNames[tipo_fitx] : "";
            return true;
        case CAMPO_AttachmentMarker:
            value.texto = marcador;
            return true;
        default:
            return false;
    }
}

bool TFitxCont::Campo_Global_Editable(TEnumCampo field) const {
    return field == CAMPO_Comment || field == CAMPO_AttachmentKind || field == CAMPO_AttachmentMarker;
}

bool TFitxCont::Modifica_Campo_Global2(TEnumCampo field, TValCampo& value, DString&) {
    // Only three fields pass, so after the kind has been dealt with, the choice below is just
    // between comment and marker.
    if (!Campo_Global_Editable(field)) return false;
    if (field == CAMPO_AttachmentKind)
        tipo_fitx = ETiposFitxCont(int(value.valor));
    else
        (field == CAMPO_Comment ? comentario : marcador) = value.texto;
    TeModifique();
    return true;
}

bool TFitxCont::Get_Lista_Campo(IDCcoord*, TEnumCampo field, VectorP<TValCampo>& values) {
    if (field != CAMPO_AttachmentKind) return false;
    // The value of each entry is the number of the kind, which Modifica_Campo_Global2 takes back
    // from `valor`.
    for (size_t kind = 0; kind < std::size(kKindNames); kind++)
        values.Anyade(new TValCampo(double(kind), kKindNames[kind], nullptr));
    return true;
}

// ---- In the data tree

TDibIG* TFitxCont::GetIcon(int& index, TStringNomFitx& file) {
    // There are two ways to answer: a picture is returned and `index` stays as the caller set it,
    // or null is returned and `index` names a stock icon.
    switch (Kind()) {
        case TipoCont_Logo:
            // Only a logo also hands its path to the caller; a large one goes straight to loading.
            file = nombre;
            [[fallthrough]];
        case TipoCont_Logo_Grande:
            return CacheBMP->Carga_DIB_searching(nombre, true);
        case TipoCont_Sonido:
            index = ICON_Sound;
            break;
        case TipoCont_Foto:
            index = ICON_Photo;
            break;
        case TipoCont_Icono3D:
            index = ICON_Object3D;
            break;
        case TipoCont_Video:
            index = ICON_Video;
            break;
        default:
            index = ICON_OtherFile;
    }
    return nullptr;
}

// Positive only for the two kinds that GetIcon draws from the file itself; -1 for the rest.
double TFitxCont::GetHeightOnTreeView() {
    return Kind() == TipoCont_Logo ? 2 : Kind() == TipoCont_Logo_Grande ? 4 : -1;
}

int TFitxCont::Dragable(int, int) { return kMovedOrCopied; }

int TFitxCont::SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS flags, int) {
    if (flags & kShortMenu) {
        menu.Anyade_Comanda(CMD_OpenAttachment);
        return 1;
    }
    menu.Anyade_Comanda(CMD_ShowInFileBrowser);
    menu.Anyade_Comanda(CMD_Properties);
    menu.Anyade_Comanda(CMD_OpenAttachment, true);
    // What follows changes the element or its clipboard state, so a read-only one stops here and
    // isn't offered Copy either.
    if (EsSoloLectura()) return 1;
    menu.Anyade_Comanda(CMD_RemoveAttachment);
    if (nombre.es_extension("html")) menu.Anyade_Comanda(CMD_EditPage);
    for (const TComandasVarnoGPS command : {CMD_Separator, CMD_Copy, CMD_Cut}) menu.Anyade_Comanda(command);
    return 1;
}

size_t TFitxCont::MemoriaUsada() { return sizeof *this + size_t(comentario.strlen() + nombre.strlen()); }
