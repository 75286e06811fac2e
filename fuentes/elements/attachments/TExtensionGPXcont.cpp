// GPX extensions, and what a container does with them.
#include "elements/attachments/TExtensionGPXcont.h"

#include "base/TTemps.h"
#include "elements/attachments/TContenedor.h"
#include "elements/fields/FieldCatalogue.h"
#include "elements/fields/TCamposXML.h"
#include "elements/fields/TValCampo.h"
#include "files/TFicheroZKV.h"
#include "files/Warning_VarnoGPS.h"
#include "files/markup/HtmlText.h"
#include "files/markup/TGestorXML.h"

namespace {

constexpr int kWarningBadExtension = 16002;

// The element that the names `parts[first]` to `parts[last]` lead to.
const TItemXML* FollowNames(const TItemXML& node, const TPalabrasStr& parts, int first, int last) {
    if (!(node.Nombre == parts[first])) return nullptr;
    if (first >= last) return &node;
    // Goes on to the next child when one has the right name but leads nowhere, so with two "gear"
    // elements the second can still hold the rest of the path.
    for (int i = 0; i < node.Numero(); i++)
        if (const TItemXML* found = FollowNames(node[i], parts, first + 1, last)) return found;
    return nullptr;
}

DString WithoutTags(const DString& text) {
    DString page = TextOfHtml(text);
    // A text that comes back unchanged had no markup, but it may still hold entities such as
    // "&amp;", which are decoded below.
    if (page.View() != text.View()) return page;
    std::string plain(text.View());
    DecodeEntities(plain, text.GetCodepage());
    return {plain.c_str(), int(plain.size()), text.GetCodepage()};
}

// A moment as its day, since services make up the time of a visit; any other text without its tags.
DString AsRead(const DString& text) {
    constexpr int kAfterDay = 10;
    TTemps moment;
    // In the form "yyyy-mm-ddThh:mm", the T stands at index 10. These quick tests spare ordinary
    // text the parsing, and a space marks it as prose.
    if (text.strlen() <= kAfterDay || text[kAfterDay] != 'T' || text.strchr(' ') >= 0 ||
        !Lee_Temps_GPX(text, moment))
        return WithoutTags(text);
    DString day;
    moment.A_str_dd_mm_aaaa(day);
    return day;
}

}  // namespace

TExtensionGPXcont::TExtensionGPXcont() = default;
TExtensionGPXcont::~TExtensionGPXcont() = default;

TExtensionGPXcont::TExtensionGPXcont(const TItemXML& element, long long startPos, long long)
    : etiqueta(element.Nombre) {
    TGestorXML writer;
    writer.Header = false;
    DString error;
    // An extension that comes with a position is kept as text, and Item() parses it when somebody
    // asks. If it can't be written, or has no position, the tree is copied instead.
    if (startPos >= 0 && writer.Guarda_aStr(text_, element, error)) return;
    item = std::make_unique<TItemXML>();
    element.CloneTo(*item);
}

TItemXML* TExtensionGPXcont::Item() {
    if (item || !text_.strlen()) return item.get();
    auto parsed = std::make_unique<TItemXML>();
    DString error;
    // The text is emptied before it is parsed, so the two forms aren't kept side by side. A bad
    // text is thus warned of once, and later calls just return null.
    if (TGestorXML().Lee_Str(std::exchange(text_, {}), *parsed, error))
        item = std::move(parsed);
    else
        Warning_VarnoGPS(kWarningBadExtension, DString("Error in reading gpx extension in delay ") << error,
                         1);
    return item.get();
}

// Copies whichever form there is, without parsing text for it. The caller owns the result.
TExtensionGPXcont* TExtensionGPXcont::CloneNew() const {
    std::unique_ptr<TExtensionGPXcont> copy(new TExtensionGPXcont);
    copy->etiqueta = etiqueta;
    copy->text_ = text_;
    if (item) item->CloneTo(*(copy->item = std::make_unique<TItemXML>()));
    return copy.release();
}

size_t TExtensionGPXcont::MemoriaUsada() const {
    return sizeof *this + size_t(etiqueta.memsize() + text_.memsize() + (item ? item->MemoriaUsada() : 0));
}

// The result lies inside `node`, so it may be changed only if the caller's tree isn't const.
TItemXML* Busca_Item_Id(const TItemXML& node, const TPalabrasStr& parts, int first) {
    return const_cast<TItemXML*>(FollowNames(node, parts, first, parts.Numero - 1));
}

void GetAllStringsItem(const TItemXML& node, DString& out) {
    if (node.IsAttribute) return;
    if (node.Value.strlen()) out << AsRead(node.Value) << "\r\n";
    for (int i = 0; i < node.Numero(); i++) GetAllStringsItem(node[i], out);
    // A blank line closes a group of several children. A node with a name "Hut" and a time gives
    // "Hut", the day and an empty line.
    if (node.Numero() > 1) out << "\r\n";
}

// ---- In the container

void TContenedor::AddExtension(const TItemXML& item, long long begin, long long end) {
    if (!extensiones) extensiones = std::make_unique<VectorP<TExtensionGPXcont>>(1, 3);
    extensiones->Anyade(new TExtensionGPXcont(item, begin, end));
}

bool TContenedor::Anyade_Extension_GPX(TItemXML& item, long long startPos, long long endPos, bool& added,
                                       DString& icon) {
    // Has to come before the fields are taken: Retorna_Val_Campo_Global_ext gives up while
    // `extensiones` is null, even when it is handed an item.
    AddExtension(item, startPos, endPos);
    const auto take = [&](TEnumCampo field, DString& text) {
        TValCampo value;
        TParamsRetValCampo p;
        // Without a registered field or a match, the text stays as it was, so a name from an
        // earlier extension survives.
        if (field != kNoField && Retorna_Val_Campo_Global_ext(field, value, p, &item)) text = value.texto;
    };
    if (startPos > 0) {
        constexpr int kAnySubtype = -1;
        take(CamposXML.Get_Campo_Main(OBJ_Waypoint, kAnySubtype, item.Nombre), nombre_principal);
        take(CamposXML.Get_Campo_Icon(OBJ_Waypoint, kAnySubtype, item.Nombre), icon);
    }
    return added = true;
}

bool TContenedor::Lee_Extension_Fitx(TFicheroZKV& file, DString& error, DString& icon) {
    // Taken before the reader moves the file on.
    const long long begin = file.PosActual64();
    TItemXML item;
    DString reason;
    if (!TGestorXML().LeeItem(file, item, reason)) {
        error = DString("Error reading gpx extension:") << reason;
        return false;
    }
    bool added = false;
    return Anyade_Extension_GPX(item, begin, file.PosActual64(), added, icon);
}

void TContenedor::CargaItemCp_GPX() {
    // Afterwards `item` can be read directly, but it stays null where the text was bad.
    if (extensiones)
        for (TExtensionGPXcont& extension : *extensiones) extension.Item();
}

bool TContenedor::Retorna_Val_Campo_Global_ext(TEnumCampo field, TValCampo& value, TParamsRetValCampo&,
                                               TItemXML* item) {
    if (!extensiones) return false;
    const DString key = IDCampoRegistrado(field);
    const TPalabrasStr parts(key, "/");
    if (parts.Numero < 2 || std::string_view(parts[0]) != "EXT") return false;
    // "EXT/gear/bike" gives the value of "bike" itself; "EXT/gear/bike/ALL" leads to the same
    // element, with `last` 2 in both cases, and gathers the texts below it as well.
    const bool all = std::string_view(parts[parts.Numero - 1]) == "ALL";
    const int last = parts.Numero - (all ? 2 : 1);

    const TItemXML* found = item ? FollowNames(*item, parts, 1, last) : nullptr;
    // The tag is compared before Item() is called, so extensions with another tag aren't parsed.
    // The first one that leads to the element wins.
    if (!item)
        for (TExtensionGPXcont& extension : *extensiones)
            if (!found && extension.etiqueta == parts[1] && extension.Item())
                found = FollowNames(*extension.item, parts, 1, last);
    if (!found) return false;
    // A single value keeps a moment in full, while ALL shortens it to its day through
    // GetAllStringsItem.
    value.texto = all ? DString() : WithoutTags(found->Value);
    if (all) GetAllStringsItem(*found, value.texto);
    return true;
}

TExtensionGPXcont* TContenedor::Busca_ExtGPXtag(const char* tag) {
    if (extensiones)
        for (TExtensionGPXcont& extension : *extensiones)
            if (extension.etiqueta == tag) return &extension;
    return nullptr;
}

const char* TContenedor::GetExtensionsGPX() {
    if (!extensiones) return nullptr;
    // Built in a member, so that the returned pointer outlives this call.
    lista_extensiones = "";
    for (const TExtensionGPXcont& extension : *extensiones) lista_extensiones << extension.etiqueta << ";";
    return lista_extensiones;
}
