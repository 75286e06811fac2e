/*
 * Runs script blocks and gathers what they echo, either for one text or for all blocks of a
 * template. Parse and Ejecuta_VGS both go through RunBlock within a Run of the same script object,
 * which is why variables carry over.
 */
#include "view/script/TVarnoScriptHtml.h"

bool TVarnoScriptHtml::RunBlock(const DString& text, ScriptText& echoed, DString& error) {
    const ScriptText outer = std::exchange(script_.output, {});  // of a script that has opened this page
    const bool done = script_.Ejecuta(text, error);
    echoed = std::exchange(script_.output, outer);
    return done;
}

bool TVarnoScriptHtml::Ejecuta_VGS(const DString& text, DString& error, DString& output) {
    ScriptText echoed;
    if (!script_.Run([&] { return RunBlock(text, echoed, error); }, error)) return false;
    output = echoed.Copy();
    return true;
}

bool TVarnoScriptHtml::Parse(const TStringNomFitx& file, const DString& prefix, const TStringNomFitx& output,
                             DString& error) {
    constexpr std::string_view kOpen = "<@@@[", kClose = "]@@@>";
    DString pattern;
    if (!ReadTextFile(file, pattern, error)) return false;
    std::string page;
    std::string_view rest = pattern.View();
    // For "a<@@@[x]@@@>b", the block is "x"; if it echoes 7, the page becomes "a7" and `rest` is
    // "b". An opening mark without a closing one ends the loop and stays in the page as text.
    const auto expand = [&] {
        for (size_t open, close;
             (open = rest.find(kOpen)) != rest.npos && (close = rest.find(kClose, open)) != rest.npos;
             rest.remove_prefix(close + kClose.size())) {
            const std::string block(rest.substr(open + kOpen.size(), close - open - kOpen.size()));
            ScriptText echoed;
            if (!RunBlock(DString(prefix) << block.c_str(), echoed, error)) return false;
            page.append(rest.substr(0, open)).append(echoed.View());
        }
        return true;
    };
    // The output is written only after every block has succeeded.
    return script_.Run(expand, error) && WriteTextFile(output, page.append(rest), error);
}

DString TVarnoScriptHtml::Naming(const char* variable, TElementoGPS& element) {
    // Number 255 gives "0xFF" in the call; it is the element's number, not its address.
    return DString().Dsprintf("%s=VarnoScript.ObjectAtPtr(0x%llX);", variable,
                              static_cast<unsigned long long>(NumberOfElement(&element)));
}
