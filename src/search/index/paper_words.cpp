/*
 * Gives the words of a query their names in other languages, and cuts compounds that would
 * otherwise find nothing. One table is built at the first use, from the lines of things below and
 * from ICU's names of countries and cities, and is only read after that. with_other_languages()
 * looks up each word by its stem. A word that is neither in the table nor accepted by the caller's
 * is_word goes to parts_of(), which looks for a cut into two parts that mean something by
 * themselves.
 */
#include "search/index/paper_words.h"

#include <unicode/locid.h>
#include <unicode/strenum.h>
#include <unicode/timezone.h>
#include <unicode/tznames.h>

#include <algorithm>
#include <iterator>
#include <map>
#include <memory>
#include <set>
#include <utility>

#include "base/number_text.h"
#include "base/text.h"
#include "search/index/word_forms.h"

namespace quorva::search {
namespace {

// A line for each thing: English, German, French, Spanish, Italian, Portuguese, Korean, and Chinese in both
// kinds of letters. Where a language needs two words, a file must have both.
constexpr std::string_view kThings =
    // Money
    "bill|invoice|receipt|rechnung|quittung|beleg|facture|reçu|factura|recibo|fattura|ricevuta|bolletta|"
    "fatura|청구서|영수증|고지서|发票|账单|收据|發票|帳單|收據\n"
    "quote|estimate|angebot|kostenvoranschlag|devis|presupuesto|preventivo|orçamento|견적서|报价|報價\n"
    "order|bestellung|commande|pedido|ordine|encomenda|주문|订单|訂單\n"
    "tax|steuer|finanzamt|impôt|imposition|impuesto|hacienda|tasse|imposte|imposto|세금|소득세|税务|所得税|"
    "稅務|所得稅\n"
    "notice|assessment|bescheid|avis|notificación|avviso|aviso|통지서|通知单|通知單\n"
    "salary|payslip|wage|lohn|gehalt|entgelt|lohnabrechnung|entgeltabrechnung|gehaltsabrechnung|salaire|paie|"
    "nómina|salario|sueldo|stipendio|salário|급여|월급|"
    "工资|薪水|薪資\n"
    "statement|abrechnung|kontoauszug|relevé|extracto|estratto conto|extrato|명세서|对账单|對帳單\n"
    "loan|mortgage|kredit|darlehen|hypothek|prêt|crédit|préstamo|hipoteca|mutuo|prestito|empréstimo|대출|"
    "贷款|貸款\n"
    "insurance|versicherung|assurance|seguro|póliza|assicurazione|polizza|보험|保险|车险|保单|保險|車險|"
    "保單\n"
    "pension|rente|retraite|jubilación|pensione|reforma|연금|养老金|退休金\n"
    "donation|spende|don|donación|donazione|doação|기부|捐款\n"
    "fine|penalty|bussgeld|strafe|strafzettel|amende|contravention|multa|sanción|sanzione|coima|과태료|벌금|"
    "罚款|罰款\n"
    "deposit|kaution|dépôt garantie|fianza|cauzione|cauzionale|caução|보증금|押金\n"
    // The home
    "contract|agreement|vertrag|contrat|contrato|contratto|계약서|계약|合同|合约|契约|合約|契約\n"
    "lease|rent|rental|tenancy|miete|mietvertrag|bail|loyer|alquiler|arrendamiento|affitto|locazione|aluguer|"
    "arrendamento|임대차|임대|전세|월세|租房|租赁|租屋|租賃|房租\n"
    "flat|apartment|wohnung|appartement|logement|piso|apartamento|appartamento|abitativo|아파트|公寓|住宅\n"
    "house|haus|maison|casa|주택|房屋|房子\n"
    "landlord|vermieter|bailleur|propriétaire|casero|arrendador|locatore|locatrice|senhorio|집주인|임대인|"
    "房东|"
    "房東|出租人\n"
    "electricity|electric|strom|électricité|electricidad|luz|elettricità|elettrica|luce|eletricidade|전기|"
    "电费|"
    "電費\n"
    "water|wasser|eau|agua|acqua|água|수도|水费|水費\n"
    "heating|heizung|chauffage|calefacción|riscaldamento|aquecimento|난방|暖气|暖氣\n"
    "phone|telephone|mobile|telefon|handy|téléphone|teléfono|móvil|telefono|cellulare|telemóvel|전화|휴대폰|"
    "电话|手机|電話|手機\n"
    "plumber|klempner|installateur|plombier|fontanero|idraulico|canalizador|배관|水管工|水電工\n"
    "repair|reparatur|werkstatt|réparation|reparación|taller|riparazione|officina|reparação|수리|维修|修理|"
    "維修\n"
    "warranty|guarantee|garantie|garantía|garanzia|garantia|보증서|保修|保固\n"
    "washing|waschmaschine|lave linge|lavadora|lavatrice|세탁기|洗衣机|洗衣機\n"
    "fridge|refrigerator|kühlschrank|réfrigérateur|frigo|nevera|frigorífico|frigorifero|냉장고|冰箱\n"
    "cancellation|termination|kündigung|résiliation|cancelación|disdetta|rescisão|해지|解约|解約\n"
    "letter|brief|schreiben|lettre|courrier|carta|lettera|편지|信件|信函|"
    "dear|geehrte|geehrter|madame monsieur|estimado|estimada|gentile|egregio|귀하|尊敬的\n"
    "parcel|package|paket|colis|paquete|pacco|encomenda|소포|택배|包裹|快递|快遞\n"
    "recipe|rezept|recette|receta|ricetta|receita|레시피|요리법|菜谱|食谱|食譜\n"
    "cat|katze|chat|gato|gatto|고양이|猫咪|貓咪\n"
    "dog|hund|chien|perro|cane|cão|강아지|狗狗\n"
    // Health
    "dentist|dental|zahnarzt|dentiste|dentaire|dentista|dentistico|치과|牙医|牙科|牙醫\n"
    "doctor|arzt|médecin|docteur|médico|medico|의사|医生|醫生\n"
    "hospital|clinic|krankenhaus|klinik|hôpital|clinique|clínica|ospedale|clinica|병원|医院|诊所|醫院|診所\n"
    "vet|veterinary|tierarzt|vétérinaire|veterinario|veterinário|동물병원|수의사|兽医|獸醫\n"
    "prescription|rezept|ordonnance|receta|ricetta medica|receita|처방전|处方|處方\n"
    "vaccination|vaccine|impfung|impfpass|vaccin|vacuna|vaccino|vaccinazione|vacina|예방접종|백신|疫苗|接种|"
    "接種\n"
    "result|befund|ergebnis|résultat|resultado|referto|esami|결과|报告|報告\n"
    "blood|blut|sang|sangre|sangue|혈액|血液\n"
    "mri|mrt|irm|resonancia|risonanza|ressonância|磁共振|磁振造影\n"
    "knee|knie|genou|rodilla|ginocchio|joelho|무릎|膝盖|膝蓋\n"
    "back|rücken|dos|espalda|schiena|costas|허리|척추|背部\n"
    "glasses|brille|lunettes|gafas|occhiali|óculos|안경|眼镜|眼鏡\n"
    "physiotherapy|physio|physiotherapie|krankengymnastik|kinésithérapie|fisioterapia|물리치료|理疗|"
    "物理治療\n"
    // On the way
    "car|vehicle|auto|kfz|voiture|véhicule|coche|vehículo|macchina|veicolo|carro|자동차|汽车|汽車\n"
    "ticket|fahrkarte|billet|billete|biglietto|bilhete|승차권|车票|車票|机票|機票\n"
    "train|zug|bahn|fahrkarte|tren|treno|comboio|기차|열차|火车|火車\n"
    "flight|flug|vol|vuelo|volo|voo|항공|비행기|航班|机票|機票\n"
    "trip|travel|holiday|vacation|itinerary|reise|urlaub|ferien|ferienhaus|voyage|vacances|viaje|vacaciones|"
    "viaggio|vacanza|viagem|여행|"
    "旅行|旅游|旅遊\n"
    "booking|reservation|buchung|réservation|reserva|prenotazione|예약|预订|預訂|訂房\n"
    "licence|license|führerschein|permis|licencia|permiso|licenza|patente|licença|면허|驾照|执照|駕照|執照\n"
    "passport|reisepass|passeport|pasaporte|passaporto|passaporte|여권|护照|護照\n"
    "visa|visum|visado|visto|비자|签证|簽證\n"
    "korea|corée|corea|coreia|한국|대한민국|韩国|韓國\n"
    // School and work
    "school|schule|école|escuela|colegio|scuola|escola|학교|学校|學校\n"
    "nursery|kindergarten|kita|crèche|guardería|asilo|creche|어린이집|유치원|幼儿园|幼兒園\n"
    "grade|note|zensur|nota|calificaciones|voti|성적|成绩|成績\n"
    "lecture|vorlesung|cours|clase|lezione|aula|강의|课程|課程\n"
    "certificate|diploma|zeugnis|urkunde|bescheinigung|certificat|diplôme|attestation|certificado|"
    "certificato|"
    "attestato|자격증|증명서|证书|证明|證書|證明\n"
    "cv|resume|lebenslauf|curriculum|이력서|简历|履歷\n"
    "application|bewerbung|candidature|solicitud|candidatura|지원서|申请|申請\n"
    "minutes|protokoll|compte rendu|procès verbal|acta|verbale|회의록|会议纪要|會議記錄\n"
    "wedding|hochzeit|mariage|boda|matrimonio|casamento|결혼|婚礼|婚禮\n"
    "birthday|geburtstag|anniversaire|cumpleaños|compleanno|aniversário|생일|生日\n"
    "gym|fitness|fitnessstudio|salle sport|gimnasio|palestra|ginásio|헬스장|健身房\n";

constexpr size_t kLeastOfCompound = 4;  // Bytes of each part.

using Thing = std::vector<std::vector<SearchWord>>;

// By the stems of their words. "Rezept" is two things.
class Things {
 public:
  // Trimmed, since the table ends with a line break. Places share the map with the things, so a
  // place that has the stem of a thing is added to the ways of that thing.
  Things() {
    for (const std::string_view line : split(trim(kThings), '\n')) add(split(line, '|'));
    add_places();
  }

  // The pointer leads into the map, which does not change after the constructor, so it stays valid
  // as long as the table does. Null means that the table has no such word.
  const Thing* find(const std::string& word) const {
    const auto known = by_stem_.find(stem_of(word));
    return known == by_stem_.end() ? nullptr : &known->second;
  }

 private:
  // Stores the whole thing under each of its ways that is a single word. So "rechnung" and
  // "fattura" both lead to all the names in the line of "bill", their own included.
  template <class Ways>
  void add(const Ways& ways) {
    Thing thing;
    for (const std::string_view way : ways) thing.push_back(typed_words(way));
    for (const auto& way : thing) {
      // A way of several words, such as "estratto conto", serves as a translation but is no key,
      // because find() is asked for one word at a time.
      if (way.size() != 1) continue;
      // Added to what is there, not put in its place: "rezept" is in the line of "recipe" and in
      // that of "prescription", and its entry needs the ways of both.
      Thing& known = by_stem_[stem_of(way[0].plain)];
      known.insert(known.end(), thing.begin(), thing.end());
    }
  }

  // Countries, and the cities that time zones are called after.
  void add_places() {
    // Collected by the code of the country or the id of the zone first, so that the names from all
    // languages become one thing. The set drops names that several languages write alike.
    std::map<std::string, std::set<std::string>> places;
    for (const char* language : {"en", "de", "fr", "es", "it", "pt", "ko", "zh", "zh_Hant"}) {
      icu::UnicodeString name;
      std::string written;
      for (const char* const* code = icu::Locale::getISOCountries(); *code; ++code) {
        // toUTF8String() appends, so `written` must be empty before each name. std::exchange()
        // hands over the text and empties it in one step.
        icu::Locale("", *code).getDisplayCountry(language, name).toUTF8String(written);
        places[*code].insert(std::exchange(written, ""));
      }
      // A new status for each language, because ICU calls do nothing once it holds an error. If
      // the names or zones cannot be had, this language still adds its countries.
      UErrorCode error = U_ZERO_ERROR;
      const std::unique_ptr<icu::TimeZoneNames> cities(icu::TimeZoneNames::createInstance(language, error));
      // Canonical zones with a location, so that other ids of the same zone are not gone through
      // and zones without a city stay out.
      const std::unique_ptr<icu::StringEnumeration> zones(icu::TimeZone::createTimeZoneIDEnumeration(
          UCAL_ZONE_TYPE_CANONICAL_LOCATION, nullptr, nullptr, error));
      // The status is tested before `zones` is used, which may be null after a failure. Null from
      // snext() is the end of the list.
      while (const icu::UnicodeString* zone = U_SUCCESS(error) ? zones->snext(error) : nullptr) {
        std::string id;
        // The city without its region: "Berlin" for "Europe/Berlin".
        cities->getExemplarLocationName(*zone, name).toUTF8String(written);
        places[zone->toUTF8String(id)].insert(std::exchange(written, ""));
      }
    }
    // Names are cut into words like the ways in the table, so only a name of one word can be
    // looked up, while longer ones are still translations.
    for (const auto& [id, names] : places) add(names);
  }

  std::map<std::string, Thing> by_stem_;
};

// Built at the first call and kept until the program ends. Threads that come meanwhile wait, as
// C++ demands for such a static, and later ones read it without a lock.
const Things& things() {
  static const Things kKnown;
  return kKnown;
}

constexpr size_t kShortest = 3;  // Bytes. Less is only the beginning of a word.

// Adds the ways of the thing, or returns the word as it came. A date is not looked up, since it
// has its own readings. The size counts bytes, so one Korean or Chinese letter, which has three,
// is enough, while "ca" is not.
SearchWord with_translations(SearchWord word) {
  const bool may_be_thing = word.dates.empty() && word.plain.size() >= kShortest;
  if (const Thing* thing = may_be_thing ? things().find(word.plain) : nullptr)
    word.translations.insert(word.translations.end(), thing->begin(), thing->end());
  return word;
}

// Returns both parts of the first cut that fits, with their translations, or nothing.
std::vector<SearchWord> parts_of(const SearchWord& compound, const IsKnown& is_word) {
  const std::string& letters = compound.plain;
  if (!std::ranges::all_of(letters, is_ascii_letter)) return {};  // It would be cut within a letter.
  // The shortest beginning is tried first, and a word of fewer than eight letters has no cut at
  // all. "stromrechnung" has 13, so the cuts after 4 to 9 letters are possible: the first leaves
  // "stro" and "mrechnung", the second "strom" and "rechnung", which are both in the table.
  for (size_t end = kLeastOfCompound; end + kLeastOfCompound <= letters.size(); ++end) {
    std::vector<SearchWord> parts;
    for (const std::string& part : {letters.substr(0, end), letters.substr(end)})
      parts.push_back(with_translations(typed_words(part).front()));
    const auto is_thing = [](const SearchWord& part) { return !part.translations.empty(); };
    const auto is_part = [&](const SearchWord& part) { return is_thing(part) || is_word(part); };
    // One part must be in the table, the other there or accepted by is_word. The table is asked
    // first, so is_word is not called for cuts that cannot succeed.
    if (std::ranges::any_of(parts, is_thing) && std::ranges::all_of(parts, is_part)) return parts;
  }
  return {};
}

}  // namespace

// The call is enough: it builds the table, and the reference that it returns is not needed.
void learn_other_languages() {
  things();
}

// The order of the words stays, but the list grows by one for each compound that is cut.
std::vector<SearchWord> with_other_languages(const std::vector<SearchWord>& words, const IsKnown& is_word) {
  std::vector<SearchWord> all;
  for (const SearchWord& word : words) {
    all.push_back(with_translations(word));
    // Only a word without translations is worth a cut. With them it is understood as a whole.
    const bool may_be_compound = word.has_gaps && word.dates.empty() && all.back().translations.empty();
    if (!may_be_compound || is_word(word)) continue;
    if (auto parts = parts_of(word, is_word); !parts.empty()) {
      // The whole word was added above, so the parts take its place. Without a cut it stays in the
      // list as it is.
      all.pop_back();
      std::ranges::move(parts, std::back_inserter(all));
    }
  }
  return all;
}

}  // namespace quorva::search
