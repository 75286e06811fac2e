// Layers as text: the section "<Layers>" of map files, and all of a "vlay" file.
#include "files/TFicheroZKV.h"
#include "polylines/feature/RecordReader.h"
#include "polylines/layers/TCapasPolilineasMain.h"

namespace {

// The places of the values in a layer's line.
enum Column {
    // These positions are the file format: LineOf writes its values in this same order, and files
    // already saved rely on it. Lines may stop early, so a new value can only go at the end.
    Id,
    Name,
    Colour,
    FillColour,
    Visible,
    FarLimit,
    Opacity,
    FillStyle,
    WidthPixels,
    WidthMetres,
    NearLimit,
    Icon,
    PenStyle,
    RoadClass,
    Speed,
    GlobalType,
    Labelled,
    FeatureCount,
    ShowsSublayers,
    FirstFeature,
    FillOptions,
    Height,
    NightColour,
    NightFillColour
};

class Values {
public:
    // Empty values keep their place: "3,,255" gives three texts, the second one empty.
    explicit Values(std::string_view line) {
        for (const auto part : std::views::split(line, ','))
            texts_.emplace_back(part.data(), int(part.size()));
    }

    // The readers below index without a check, so this has to be asked first. As the values are
    // positional, having one column means having all those before it.
    bool Has(Column column) const { return size_t(column) < texts_.size(); }
    const DString& Text(Column column) const { return texts_[column]; }
    int Int(Column column) const { return Text(column).atoi(); }
    float Real(Column column) const { return float(Text(column).atof()); }
    // Read as 64 bits because a colour can take all 32 bits unsigned, and 4294967295 would not fit
    // an int.
    TColorIG Colour(Column column) const { return uint32_t(Text(column).atoi64()); }

private:
    std::vector<DString> texts_;
};

// Expects the values up to WidthMetres to be there, which the caller checks. Fills the day style
// only; Lee_IMP copies it to the night one.
void ReadLook(TCapaPolilineas& layer, const Values& v) {
    TAttrLines& style = layer.attr_dia;
    style.color = v.Colour(Colour);
    style.color_relleno = v.Colour(FillColour);
    layer.bits.visible = v.Int(Visible) & 1;
    layer.zoom_dist = v.Real(FarLimit);
    // The file holds a share of 1 where the style holds 0 to 255: LineOf writes an alfa of 102 as
    // 0.4.
    style.alfa = OpacityFromShare(v.Real(Opacity));
    style.estilo_relleno = uint8_t(v.Int(FillStyle));
    style.ancho_pix = TruncInt(v.Real(WidthPixels));
    style.ancho_metros = v.Real(WidthMetres);
}

// Lines may end before any of these, and a value that is missing leaves the layer's own in place.
// Testing for Speed covers the pen style and the road class, which come before it.
void ReadLaterValues(TCapaPolilineas& layer, const Values& v) {
    constexpr int kWordDigits = 8;
    if (v.Has(Speed)) {
        layer.attr_dia.estilo_linea = int16_t(v.Int(PenStyle));
        // LineOf writes this byte as signed, so 255 is stored as -1 and the cast turns it back
        // into 255.
        layer.clase_ruta = uint8_t(v.Int(RoadClass));
        layer.velocidad = v.Real(Speed);
    }
    if (v.Has(GlobalType)) layer.tipo_global = v.Int(GlobalType);
    if (v.Has(Labelled)) layer.etiquetar = uint8_t(v.Int(Labelled));
    if (v.Has(FeatureCount)) layer.num_entidades = v.Int(FeatureCount);
    if (v.Has(ShowsSublayers)) layer.ver_subcapas = v.Int(ShowsSublayers);
    if (v.Has(FirstFeature) && v.Text(FirstFeature).strlen() >= kWordDigits) {
        // Two words of eight hexadecimal digits in a row: "0000000A0000000B" gives 10 and 11.
        layer.codigo_hex[0] = v.Text(FirstFeature).SubString(0, kWordDigits).ahextoi();
        layer.codigo_hex[1] = v.Text(FirstFeature).SubString(kWordDigits).ahextoi();
    }
    if (v.Has(FillOptions)) layer.opciones_relleno = v.Int(FillOptions);
    if (v.Has(Height)) layer.altura = v.Real(Height);
}

// A comma in a name would shift the values after it, and a line end would cut the line in two.
// Commas come back in Unescaped; line ends stay spaces.
DString Escaped(DString text) {
    text.Sustituye(',', '^');
    text.Sustituye('\r', ' ');
    text.Sustituye('\n', ' ');
    return text;
}

DString Unescaped(DString text) {
    text.Sustituye('^', ',');
    text.Saca_EspaciosTabs_AntesDespues();
    return text;
}

DString LineOf(const TCapaPolilineas& layer) {
    const TAttrLines& style = layer.attr_dia;
    DString line, firstFeature;
    firstFeature.Dsprintf("%08X%08X", layer.codigo_hex[0], layer.codigo_hex[1]);
    line.SetPrecision_Floats(4);
    line << layer.idcapa;
    const auto add = [&](const auto&... values) { ((line << ',' << values), ...); };
    // The translated names are written in preference to the plain one, and Lee_IMP passes them
    // through Filtra on reading. Apart from the two night colours at the end, the look is that of
    // the day style.
    add(Escaped(layer.nombre_idiomas.strlen() ? layer.nombre_idiomas : layer.nombre), style.color.color,
        style.color_relleno.color, int(layer.bits.visible), layer.zoom_dist, style.alfa / 255.0,
        style.FillStyle(), style.ancho_pix, style.ancho_metros, layer.zoom_prox, Escaped(layer.fitx_icono),
        style.estilo_linea, int(int8_t(layer.clase_ruta)), layer.velocidad, layer.tipo_global,
        int(int8_t(layer.etiquetar)), layer.num_entidades, int(layer.ver_subcapas), firstFeature,
        layer.opciones_relleno, layer.altura, layer.attr_noche.color.color,
        layer.attr_noche.color_relleno.color);
    return line;
}

void WriteLine(TFicheroZKV& file, int indent, const char* text) {
    // The empty string padded to `indent` makes the margin. The text goes in as an argument, so a
    // percent sign in a name is written as it is.
    file.fprintf("%*s%s\r\n", indent, "", text);
}

}  // namespace

// Reads the part after the equals sign. Without that sign or a name it returns false, and the
// caller takes the layer out again.
bool TCapaPolilineas::Lee_IMP(const DString& line, const char*, TListaIdiomasCapas& languages) {
    const int equals = line.strchr('=');
    const Values v(line.View().substr(equals + 1));
    if (equals < 0 || !v.Has(Name)) return false;
    if (v.Text(Id).strlen()) idcapa = v.Int(Id);
    nombre = Unescaped(v.Text(Name));
    languages.Filtra(nombre, nombre_idiomas);
    // The basic look is read as a whole or not at all, so a shorter line keeps the layer's
    // defaults.
    if (v.Has(WidthMetres)) ReadLook(*this, v);
    if (v.Has(Icon)) {
        zoom_prox = v.Real(NearLimit);
        fitx_icono = Unescaped(v.Text(Icon));
        Load_Icon();
    }
    ReadLaterValues(*this, v);
    // Copied once the day style is complete, icon and pen style included; the night colours then
    // replace only the two colours. Done earlier, the copy would miss the values just read.
    attr_noche = attr_dia;
    if (v.Has(NightFillColour)) {
        attr_noche.color = v.Colour(NightColour);
        attr_noche.color_relleno = v.Colour(NightFillColour);
    }
    // Needs both zoom limits, so it waits until they have been read.
    UpdateEscalasMPix();
    return true;
}

void TCapasPolilineas::Guarda_Styles(TFicheroZKV& file, const TListaIdiomasCapas& languages) {
    if (!languages.lista.strlen()) return;
    WriteLine(file, 2, "<Style>");
    WriteLine(file, 5, DString("Languages=") << languages.lista);
    WriteLine(file, 2, "</Style>");
}

// The section of a layer's sublayers is written straight after the layer's own line, and Lee_IMP
// depends on that to find the parent. Each nesting adds 2 to the level, and so 4 spaces. The
// languages are written at the top level only.
void TCapasPolilineas::Guarda_IMP(TFicheroZKV& file, int level, const TListaIdiomasCapas* languages) const {
    const int indent = 2 * level;
    if (lista.Numero()) WriteLine(file, indent, "<Layers>");
    if (level == 0 && languages) Guarda_Styles(file, *languages);
    for (int i = 0; i < lista.Numero(); i++) {
        WriteLine(file, indent + 2, DString("Layer") << i << '=' << LineOf(lista[i]));
        if (lista[i].subcapas) lista[i].subcapas->Guarda_IMP(file, level + 2, nullptr);
    }
    if (lista.Numero()) WriteLine(file, indent, "</Layers>");
}

void TCapasPolilineas::Lee_Styles(TFicheroZKV& file, TListaIdiomasCapas& languages) {
    for (DString line, key, value; file.get_linea_CR(line) && line != "</Style>";) {
        if (!line.Separa_Por_Asignacion(key, value)) continue;
        if (key == "Languages") languages.Lee_Header(value);
        // Only the main list has an icon folder. Its key must come before the layer lines, because
        // each of those loads its icon as it is read.
        if (auto* top = dynamic_cast<TCapasPolilineasMain*>(this); top && key == "PoiImages")
            top->SetPathIcons(value);
    }
}

bool TCapasPolilineas::Lee_IMP(TFicheroZKV& file, const char* icons, TListaIdiomasCapas& languages, bool) {
    Vacia();
    // The last entry is the list being filled. Closing the outermost section empties the stack and
    // so ends the reading, leaving the rest of the file to the caller.
    std::vector<TCapasPolilineas*> open{this};  // a section that lies too deep goes on in the list above it
    for (DString line; !open.empty() && file.get_linea_CR(line);) {
        TCapasPolilineas& list = *open.back();
        if (line == "</Layers>") {
            open.pop_back();
        } else if (line == "<Style>") {
            list.Lee_Styles(file, languages);
        } else if (line == "<Layers>") {
            // The outermost tag arrives while the list is still empty and opens nothing, as the
            // list is already on the stack.
            if (!list.TieneHijos()) continue;
            // A new section belongs to the last layer read. Beyond the depth limit the same list
            // is pushed again, so that each closing tag still has its entry to remove.
            open.push_back(open.size() > kDeepestNesting ? &list
                                                         : &list.lista[list.lista.Numero() - 1].Sublayers());
            // A list that was pushed again must not be emptied, or the layers already read into it
            // would be lost.
            if (open.back() != &list) open.back()->Vacia();
        } else if (line.View().starts_with('L') &&
                   !list.AddLayer(LAYER_NotSet).Lee_IMP(line, icons, languages)) {
            // The layer was added before its line was read, so on failure it is the last one and
            // can be dropped.
            list.lista.EliminaUltim();
        }
    }
    return true;
}

bool TCapasPolilineasMain::Lee_IMP(TFicheroZKV& file, const char* icons) {
    TCapasPolilineas::Lee_IMP(file, icons, idiomas);
    // Linking waits until the whole tree of layers has been read.
    Linka(LinkByType, nullptr);
    return true;
}
