/*
 * Makes well-formed XML of loose HTML: libxml2's lenient parser builds a tree, Clean tidies it in
 * place, and the tree is written out again. Input that yields no root element comes back
 * unchanged.
 */
#include "elements/richtext/MendedHtml.h"

#include <libxml/HTMLparser.h>

#include <memory>
#include <string>

namespace {

std::string_view View(const xmlChar* text) {
    return text ? std::string_view(reinterpret_cast<const char*>(text)) : std::string_view();
}

// A `br` doesn't count as inline, so blanks next to it are dropped as at the edge of a paragraph.
bool IsInline(const xmlNode* node) {
    if (!node) return false;
    const htmlElemDesc* const kind = node->type == XML_ELEMENT_NODE ? htmlTagLookup(node->name) : nullptr;
    return node->type == XML_TEXT_NODE || (kind && kind->isinline && View(node->name) != "br");
}

// As a browser shows it: blanks count once, and none at the edge of a paragraph.
std::string Collapsed(const xmlNode& node) {
    // In a paragraph, "  a  b " becomes "a b". Before an inline neighbour such as a bold word, the
    // last blank stays, or the two words would join.
    std::string text;
    for (const char c : View(node.content)) {
        const bool blank = static_cast<unsigned char>(c) <= ' ';
        if (!blank)
            text += c;
        else if (text.empty() ? IsInline(node.prev) || IsInline(node.parent) : text.back() != ' ')
            text += ' ';
    }
    if (text.ends_with(' ') && !IsInline(node.next) && !IsInline(node.parent)) text.pop_back();
    return text;
}

void DropWrongAttributes(xmlNode* element) {
    for (xmlAttr *next, *attribute = element->properties; attribute; attribute = next) {
        // Read first, since xmlRemoveProp frees the attribute.
        next = attribute->next;
        // The lenient parser keeps attribute names that XML doesn't allow, and a single one would
        // make the result unreadable as XML.
        if (xmlValidateName(attribute->name, 0) != 0) xmlRemoveProp(attribute);
    }
}

// Comments, scripts and styles lose what they hold.
void Clean(xmlNode* first) {
    for (xmlNode* node = first; node; node = node->next) {
        if (node->type == XML_ELEMENT_NODE) {
            DropWrongAttributes(node);
            Clean(node->children);
            continue;
        }
        // Nodes that are neither element nor text get an empty content here.
        const std::string text = node->type == XML_TEXT_NODE ? Collapsed(*node) : "";
        xmlNodeSetContentLen(node, nullptr, 0);
        xmlNodeAddContentLen(node, reinterpret_cast<const xmlChar*>(text.data()), int(text.size()));
    }
}

}  // namespace

DString MendedHtml(const DString& html) {
    constexpr int kOptions =
        HTML_PARSE_RECOVER | HTML_PARSE_NOERROR | HTML_PARSE_NOWARNING | HTML_PARSE_NONET;
    const std::unique_ptr<xmlDoc, void (*)(xmlDoc*)> page(
        htmlReadMemory(html.c_str(), html.strlen(), nullptr, "UTF-8", kOptions), xmlFreeDoc);
    xmlNode* const root = page ? xmlDocGetRootElement(page.get()) : nullptr;
    if (!root) return html;
    Clean(root);
    const std::unique_ptr<xmlBuffer, void (*)(xmlBuffer*)> written(xmlBufferCreate(), xmlBufferFree);
    // Written without formatting, as added indentation would count as text.
    xmlNodeDump(written.get(), page.get(), root, 0, 0);
    return DString(reinterpret_cast<const char*>(xmlBufferContent(written.get())),
                   xmlBufferLength(written.get()));
}
