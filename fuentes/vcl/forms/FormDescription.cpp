#include "vcl/forms/FormDescription.h"

#include "files/TFicheroZKV.h"
#include "files/translations/TIdiomaDef.h"
#include "vcl/forms/FormGrammar.h"

namespace {

// The lines of a collection, up to its "end>".
DString Collection(TFicheroZKV& file) {
    DString all = "<", line;
    while (file.get_linea_CR(line) && line.strlen() && line != "end>") all << "\r\n" << line;
    return all;
}

// The hexadecimal digits between "{" and "}".
DString DataBlock(const DString& value, TFicheroZKV& file) {
    DString all = value, line;
    if (value == "{")
        while (file.get_linea_CR(line) && line.strlen()) {
            all << line;
            if (line.View().ends_with('}')) break;
        }
    all.Elimina_Caracteres_Todos("{}\r\n");
    return all;
}

bool Contains(std::string_view text, std::string_view word) { return text.find(word) != text.npos; }

}  // namespace

// The last quote goes first, and the first only when there was a last.
DString ReadDfmText(const DString& value) {
    std::string_view t = value.View();
    if (t.size() >= 2 && t.ends_with('\'')) {
        t.remove_suffix(1);
        if (t.starts_with('\'')) t.remove_prefix(1);
    }
    DString text(t.data(), static_cast<int>(t.size()), value.OwnCodepage());
    text.Saca_EspaciosTabs_AntesDespues();
    return text;
}

int Lee_Color_DFM(const DString& name) {
    for (const auto& c : dfm::kColours)
        if (name.View() == c.name) return c.colour;
    return 0x0000FF;
}

void TDataDFM::Parse_DFM_Line(const DString& line, TFicheroZKV& file) {
    DString name, value;
    if (!line.Separa_Por_Asignacion(name, value)) return;
    name.Saca_EspaciosTabs_AntesDespues();
    value.Saca_EspaciosTabs_AntesDespues();
    const std::string_view key = name.View(), v = value.View();

    if (key == "Columns") {
        if (v == "<") Columns = Collection(file);
        return;
    }
    if (key == "Glyph.Data") {
        GlyphData = DataBlock(value, file);
        return;
    }
    for (const auto& k : dfm::kNumbers)
        if (key == k.key) {
            this->*k.field = value.atoi();
            if (key == "ClientWidth") Width = ClientWidth;
            if (key == "ClientHeight") Height = ClientHeight;
            if (key == "Width" || key == "ClientWidth") LeastWidth = Width;
            if (key == "Height" || key == "ClientHeight") LeastHeight = Height;
            return;
        }
    for (const auto& k : dfm::kTexts)
        if (key == k.key) {
            this->*k.field = k.quoted ? ReadDfmText(value) : value;
            if (!k.quoted || !Contains(v, "{")) return;
            if (key == "Caption") CaptionSource = Caption;
            TIdiomaDef::Sustituye_Id_Idioma(this->*k.field);
            return;
        }
    for (const auto& k : dfm::kFlags)
        if (key == k.key) {
            this->*k.field = (v == k.exactly) == (k.exactly == "True");
            return;
        }
    for (const auto& k : dfm::kEvents)
        if (key == k.key) return AddEvent(k.kind, value);
    for (const auto& k : dfm::kWords)
        if (key == k.key && v == k.word) this->*k.field = k.value;

    if (key == "Color" && v != "clBtnFace") Color = Lee_Color_DFM(value);
    if (key == "Font.Color") FontColor = Lee_Color_DFM(value);
    if (key == "MultiSelectStyle") MultiSelectStyle = v == dfm::kMultiSelect;
    if (key == "Anchors") {
        Anchors = {Contains(v, "akLeft"), Contains(v, "akRight"), Contains(v, "akTop"),
                   Contains(v, "akBottom")};
        AnchorsComputed = false;
    }
    if (key == "Padding.Left") Padding.left = value.atoi();
    if (key == "Padding.Top") Padding.top = value.atoi();
    if (key == "Padding.Right") Padding.right = value.atoi();
    if (key == "Padding.Bottom") Padding.bottom = value.atoi();
}

TDataDFM& TDataDFM::operator<<(const TDataDFM& other) {
    if (other.Caption.strlen()) Caption = other.Caption;
    Left = other.Left;
    Top = other.Top;
    Width = other.Width;
    Height = other.Height;
    ClientHeight = other.ClientHeight;
    ClientWidth = other.ClientWidth;
    Anchors = other.Anchors;
    AnchorDistance = other.AnchorDistance;
    AnchorsComputed = other.AnchorsComputed;
    Align = other.Align;
    LeastWidth = std::max(LeastWidth, other.LeastWidth);
    LeastHeight = std::max(LeastHeight, other.LeastHeight);
    Grow = other.Grow;
    Behind = other.Behind;
    return *this;
}

void TDataDFM::AddEvent(eTipoEventos kind, const DString& handler) {
    Events.Anyade({kind, handler, {}, nullptr});
}

const TwxvclEvent* TDataDFM::BuscaEvento(eTipoEventos kind) const {
    for (const TwxvclEvent& e : Events)
        if (e.Kind == kind) return &e;
    return nullptr;
}

TwxvclEvent* TDataDFM::BuscaEvento(eTipoEventos kind) {
    return const_cast<TwxvclEvent*>(std::as_const(*this).BuscaEvento(kind));
}

void TDataDFM::Elimina_Evento(eTipoEventos kind) {
    for (int i = Events.Numero() - 1; i >= 0; i--)
        if (Events[i].Kind == kind) Events.Elimina(i);
}

void TDataDFM::ImportaEventos(const TDataDFM& other) {
    for (const TwxvclEvent& e : other.Events) {
        Elimina_Evento(e.Kind);
        Events.Anyade(e);
    }
}

int TDataDFM::DeclareEventVCL_2(TvclObject* form, const UEventFuncts& method, const DString& handler) {
    int bound = 0;
    for (TwxvclEvent& e : Events)
        if (e.Name == handler) {
            e.Method = method;
            e.Target = form;
            bound++;
        }
    return bound;
}
