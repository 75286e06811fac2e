/*
 * Runs a script's tree statement by statement. Ejecuta parses the text, indexes its functions and
 * walks the root block; Ejecuta3 sends each node to the method for its kind. A return travels up
 * as true through blocks and loops, with its value waiting in returned_, until
 * Ejecuta_Funcion_Propia takes it. Exit, cancel and errors travel as exceptions and end in
 * Ejecuta, which reads line_ to tell where a script failed.
 */
#include "script/TVarnoScriptBase.h"

#include "script/TVarnoScriptGrammarParser.h"

static constexpr auto kNoSemicolon = TIdiomaDefGPS::Menu(22663);  // "A semicolon is missing"

bool TVarnoScriptBase::Ejecuta(const DString& text, DString& error) {
    constexpr char kUndefined[] = "Undef Error in TVarnoScriptBase::Ejecuta";
    bool done = false;
    // A built-in may start another script on this object, so the outer one's functions and line
    // are set aside and put back on every way out. The index points into root, which dies with the
    // try block, so it must not be used after that.
    auto outer = std::exchange(functions_, {});
    const int outerLine = std::exchange(line_, 0);
    failedLine_ = 0;
    try {
        TTokenCS root;
        TVarnoScriptGrammarParser::TokenString(text.View(), root);
        Crea_Indice_Funciones(root);
        Verifica(!Ejecuta3(root), kUndefined);  // a return outside of functions
        done = true;
    } catch (const TXExitScript&) {
        done = true;
    } catch (const ScriptStopped&) {
        error = "";
    } catch (const TXErrorScript& failure) {
        error = failure.message;
        failedLine_ = failure.line ? failure.line : line_;
    } catch (const std::bad_alloc&) {
        error = "Out of memory";
    } catch (...) {
        error = kUndefined;
    }
    functions_ = std::move(outer);
    line_ = outerLine;
    returned_ = {};
    return done;
}

void TVarnoScriptBase::Crea_Indice_Funciones(const TTokenCS& root) {
    if (root.children.empty() || root.children.back().kind != TK_Functions) return;
    // Name, parameters and body make the 3. The keys are views of the tree's own texts, and
    // emplace keeps the first of two functions with the same name.
    for (const TTokenCS& declaration : root.children.back().children)
        if (declaration.Numero() == 3) functions_.emplace(declaration[0].text.View(), &declaration);
}

void TVarnoScriptBase::CheckCancel() {
    if (monitor->HayStop()) throw ScriptStopped{};
    BetweenStatements();
}

bool TVarnoScriptBase::Ejecuta3(const TTokenCS& node) {
    // Comes before the node is looked at, so even a loop with an empty body can be cancelled in
    // each round.
    CheckCancel();
    if (node.kind == TK_Block) return Ejecuta3_Bloque(node);
    if (node.kind == TK_Statement) return Ejecuta3_Linea(node);
    // The parser groups tokens into statements only where it finds a semicolon. Bare tokens in a
    // block, as in "{ a = 1 }", therefore end here.
    Verifica(node.kind == TK_Functions, kNoSemicolon);
    return false;
}

bool TVarnoScriptBase::Ejecuta3_Bloque(const TTokenCS& block) {
    const Nesting nested(nesting_);
    for (const TTokenCS& child : block.children)
        if (Ejecuta3(child)) return true;
    return false;
}

bool TVarnoScriptBase::Ejecuta3_Linea(const TTokenCS& statement) {
    if (statement.children.empty()) return false;
    line_ = statement.line;
    switch (const TTokenCS& first = statement.children[0]; first.kind) {
        case TK_Block:
            // Passes the whole statement on, not just its first child: "{...} {...};" runs both
            // blocks, and any other token behind a block raises the error about the semicolon.
            return Ejecuta3_Bloque(statement);
        case TK_For:
            return Ejecuta3_Bloque_for(first);
        case TK_While:
            return Ejecuta3_Bloque_while(first);
        case TK_If:
            return Ejecuta3_Bloque_if(first);
        case TK_Do:
            return Ejecuta3_Bloque_do(first);
        case TK_Return:
            returned_ = Ejecuta3_Linea_SimpleM(first);
            return true;
        default:
            Ejecuta3_Linea_SimpleM(statement);
            return false;
    }
}

bool TVarnoScriptBase::Ejecuta3_Bloque_for(const TTokenCS& node) {
    enum { Start, Condition, Step };
    const TTokenCS& head = node[0];
    if (Ejecuta3(head[Start])) return true;
    while (Evalua_Condicion3(head[Condition]))
        if (Ejecuta3(node[1]) || Ejecuta3(head[Step])) return true;
    return false;
}

bool TVarnoScriptBase::Ejecuta3_Bloque_while(const TTokenCS& node) {
    while (Evalua_Condicion3(node[0]))
        if (Ejecuta3(node[1])) return true;
    return false;
}

bool TVarnoScriptBase::Ejecuta3_Bloque_if(const TTokenCS& node) {
    // The word "else" stays in the tree as child 2, so its body is child 3.
    enum { Condition, Then, ElseWord, Else };
    if (Evalua_Condicion3(node[Condition])) return Ejecuta3(node[Then]);
    return node.Existe(Else) && Ejecuta3(node[Else]);
}

bool TVarnoScriptBase::Ejecuta3_Bloque_do(const TTokenCS& node) {
    enum { Body, WhileWord, Condition };
    do {
        if (Ejecuta3(node[Body])) return true;
    } while (Evalua_Condicion3(node[Condition]));
    return false;
}

bool TVarnoScriptBase::Evalua_Condicion3(const TTokenCS& condition) {
    // Set again for each test, since the loop's body has moved the line on.
    line_ = condition.line;
    TTokenCS value = Ejecuta3_Linea_SimpleM(condition);
    if (value.kind == TK_Word) Interpreta_Word_Var(value, true);
    // Fractions are cut off, so 0.5 counts as false; "0x1F" counts as true by its written digits.
    if (value.kind == TK_Number) return value.WrittenInteger() != 0;
    if (value.kind == TK_String) return !value.text.Empty();
    Verifica(value.kind == TK_Reference, kSyntaxError);
    return true;
}

const TTokenCS* TVarnoScriptBase::Busca_Funcion(const TTokenCS& name) const {
    const auto found = name.kind == TK_DottedWord ? functions_.end() : functions_.find(name.text.View());
    return found == functions_.end() ? nullptr : found->second;
}

TTokenCS TVarnoScriptBase::Ejecuta_Funcion_Propia(const TTokenCS& declaration, const TTokenCS& call) {
    enum { Name, Parameters, Body };
    const Nesting nested(calls_, kDeepestCall);
    const TTokenCS& parameters = declaration[Parameters];
    Verifica(parameters.Numero() == call.Numero(), kWrongCall);
    for (int i = 0; i < call.Numero(); i++) {
        TTokenCS nothing;
        // The parser wraps parameters in items only if there is a comma: "(a, b)" holds two items,
        // "(a)" the bare word.
        Ejecuta_Asignacion3(parameters[i].kind == TK_Item ? parameters[i][0] : parameters[i], call[i],
                            nothing);
    }
    const int callingLine = line_;
    const bool returned = Ejecuta3(declaration[Body]);
    // Errors in the rest of the calling statement then name its own line. When the body throws,
    // this is skipped, and the line inside the function is reported.
    line_ = callingLine;
    // Taken out, not copied, so no old result stays behind; a body without a return yields
    // TK_Null.
    return returned ? std::exchange(returned_, {}) : TTokenCS();
}
