// The English wordings by which a request is recognised. All are tried on a text in lower case.

const kStopLead = String.raw`(?:(?:ok(?:ay)?|no|nope|hey|wait|please|pls|just|oh)[,.!\s]+)*`;
const kStopObject = String.raw`(?:it|that|this|everything|all|now|please|right now|immediately|for now|for a (?:moment|second|sec)|thanks|thank you|(?:the|that|this) (?:sort|sorting|undo|apply|move|moves|rename|renaming|plan|whole thing|changes)|(?:moving|sorting|renaming|undoing|applying)(?: (?:the |my |those |these )?(?:files|photos|folders))?|the files|files)`;

// The whole text is a stop, or it begins with one. Both take twice as long with each repeated "moving files", so
// they are only tried on a short text.
export const kStop = new RegExp(
  String.raw`^${kStopLead}(?:(?:stop|cancel|halt|abort)(?:[,\s]+${kStopObject})*|(?:never ?mind|nvm|forget (?:it|that|about it)|wait|hold on|hang on|go back|don'?t(?: (?:move|sort|touch) anything)?|no|nope)(?:[,\s]+(?:please|thanks|thank you|for now|a (?:moment|second|sec)))*)[.!]*$`,
);
export const kStopPrefix = new RegExp(
  String.raw`^${kStopLead}(?:stop|halt|abort|cancel)(?:[,\s]+${kStopObject})*\s*(?:[,.;!]+\s*(?:and\s+(?:then\s+)?|then\s+)?|\s+(?:and|then|and then)\s+)`,
);

export const kCancel =
  /^(?:(?:ok(?:ay)?|no|nope|hey|please|pls|just|oh)[,.!\s]+)*(?:cancel|never ?mind|nvm|forget (?:it|that|about it)|no|nope)\b/;
export const kAgree =
  /^(?:(?:yes|yep|yeah|ok(?:ay)?|sure|please|go ahead|go for it|do (?:it|that|this)|apply(?: (?:it|that|this|the plan))?|(?:looks|sounds) (?:good|great)|perfect|great|fine)[\s,.!]*)+$/i;
export const kComplaint =
  /\b(?:mess|messed|messy|wrong|ruin(?:ed)?|broke(?:n)?|screw(?:ed)?|disaster|terrible|awful|horrible|hate|chaos|nightmare|what have you done|ugh|wtf)\b/;
export const kHowTo =
  /(?:^|[.?!]\s*)(?:how (?:do|can|could|would|should|does|did|to|much|many|long|often)|what (?:is|are|does|do|happens|if|kind|kinds|types?|file types?)|what's|why (?:is|does|did|do|are|can't|cannot|won't|isn't|doesn't|didn't)|is there (?:a|an|any)|are there|is it (?:possible|safe|free|private|secure|okay|ok)|tell me about|explain)\b/;
export const kAboutTheApp =
  /\b(?:can|could|does|do|will|would|is|are)\s+(?:it|quorva|this app|the app|this|quorva's)\b|^do you (?!know|see|have)/;
export const kHelpTopics =
  /\b(?:subscriptions?|subscribe|unsubscribe|refunds?|pric(?:e|es|ing)|costs?|billing|charged?|payments?|trial|upgrade|downgrade|licen[cs]e|account|password|log ?in|sign ?in|sign ?up|login|logout|log ?out|privacy|private|security|secure|support|contact|bugs?|crash(?:es|ed)?|updates?|version|usage|allowance|credits?|quota|api key|byok|ollama|offline|install|uninstall|(?:my|your|which|what|the pro|the free|the team|paid|current) plans?)\b/;
export const kAppWords =
  /\b(?:settings?|preferences|button|menu|page|tab|screen|toggle|switch|sidebar|history|activity|rules?|automations?|spaces?|integrations?|search|sort page|plans?|subscription|account|options?|feature|chat)\b/;
export const kFileObject =
  /\b(?:files?|folders?|sub-?folders?|documents?|docs|pdfs?|photos?|pictures?|images?|videos?|screenshots?|invoices?|receipts?|downloads|desktop|music|movies|duplicates?|dupes|installers?|spreadsheets?|scans?|contracts?|statements?|clients?|projects?|mess)\b/;
export const kFolderVerb =
  /\b(?:sort(?:ing)?|organi[sz]e|organi[sz]ing|reorgani[sz]e|clean ?up|cleanup|tidy|declutter|de-clutter|arrange|group|categori[sz]e|file away|separate|split|move|put|place|dedupe|de-dupe|deduplicate|set aside|archive|consolidate|merge|flatten|gather|collect|restructure|make (?:a )?folders?|create (?:a )?folders?|give each)\b/;
export const kIntoFolders =
  /\b(?:into|in(?:to)?) (?:a |its own |their own |separate |different )?(?:sub-?)?folders?\b|\bfolders? (?:for|per|by)\b/;
export const kNegatedMove =
  /\b(?:don'?t|do not|never|without|no need to|not)\s+(?:\w+\s+)?(?:mov(?:e|ing)|sort(?:ing)?|put(?:ting)?|organi[sz](?:e|ing)|touch(?:ing)?)\b[^,.;!?]*/g;
export const kRefineWords =
  /\b(?:instead|rather|only|except|also|but|without|keep|leave|don'?t|do not|not|no|more|less|fewer|each|every|per|by|into|under|inside|in|separate|split|group|combine|merge|names?|dates?|years?|months?|types?|clients?|projects?|folders?|files?|photos?|pictures?|videos?|documents?|pdfs?|invoices?|receipts?|screenshots?|duplicates?|subfolders?)\b/;
export const kByWords =
  /\b(?:by (?:year|month|date|type|file type|kind|client|project|name|topic|size)|into|each|per|for every)\b/;
export const kDuplicates = /\b(?:duplicat\w*|dupes?|dedup\w*|de-dup\w*)\b/;
export const kOngoing =
  /\b(?:from now on|going forward|every time|each time|whenever|keep (?:\w+ ){0,2}(?:sorted|organi[sz]ed|tidy|clean|in order|that way)|as (?:they|new files|new ones|files) (?:come in|arrive|land|show up)|^(?:please )?always (?:\w+ ){1,3}new|new (?:\w+ ){0,3}(?:go|get|end up|land|should go|be moved|be filed)\b[^.?!]*\bautomatic(?:ally)?)\b/;
export const kAutomatic =
  /\b(?:automatic(?:ally)?|auto|always|in the future|on (?:its|their) own|by (?:it|them)sel(?:f|ves))\b/;
export const kRuleAsk =
  /\b(?:make|create|add|set ?up|build|write|save)\b[^.?!]{0,20}\b(?:rule|automation|watcher)\b|\b(?:rule|automation) (?:for|to|that|so)\b|\bturn (?:this|that|it) into a rule\b/;
export const kUndoHowTo =
  /\b(?:how (?:do|can|could|would|should|to)|how does|what does|what is|what's|where is|where's|where can|where do|is there a way to|is it possible to)\b[^.?!]*\b(?:un-?do|revert|restore|roll ?back)\b/;
export const kSortVerb = new RegExp(String.raw`${kFolderVerb.source}|\brenam(?:e|ing)\b`);

export const kUndo = [
  /\bun-?do\b/,
  /\brevert\b/,
  /\broll(?:ed|ing)? ?back\b/,
  /\breverse (?:it|that|this|what|everything|all|the (?:sort|changes?|moves?|renames?|last))\b/,
  /\brestore\b/,
  /\b(?:put|move|bring|get|change|turn|set|switch)s?\b[^.?!]{0,40}\bback\b/,
  /\b(?:the way|how) (?:it|they|things|everything|stuff|that|my \w+) (?:was|were|used to be|looked)\b/,
  /\bback (?:to )?(?:normal|before|the original|the previous|how it was)\b/,
  /\b(?:previous|prior|original|old|earlier) (?:version|state|layout|setup|structure|arrangement|order)\b/,
  /\b(?:give|want|need|have|get)\b[^.?!]{0,30}\b(?:my|the|our)\b[^.?!]{0,30}\bback\b/,
  /\b(?:want|need|get|have)\b[^.?!]{0,30}\b(?:everything|it|them|things|all|stuff)\b[^.?!]{0,12}\bback\b/,
  /\bback where (?:it|they|everything|things|stuff) (?:was|were|belongs?|used to be)\b/,
  /\bwhat (?:did|have) (?:you|quorva|it) (?:do|done)\b/,
  /\b(?:you|quorva|the sort|your sort|the app)\b[^.?!]{0,30}\b(?:messed|ruined|broke|screwed|scrambled|jumbled|(?:made|done|created|left) a (?:\w+ )?mess)\b/,
  /\b(?:you|quorva|the sort|your sort|the app)\b[^.?!]{0,30}\b(?:put|moved|sent|filed)\b[^.?!]{0,40}\bwrong\b/,
  /\b(?:put|move|return|bring|send|get|take|restore|want|need|like)s?\b[^.?!]{0,40}\bwhere (?:it|they|everything|things|stuff|those|these|my files|the files|each (?:one|file)|every file)\s+(?:was|were|used to be|belonged?|came from|lived|started)\b/,
  /\b(?:put|move|return|bring|send|get|take|restore)s?\b[^.?!]{0,40}\b(?:original|old|previous|former|earlier|usual) (?:folders?|places?|locations?|spots?|homes?|paths?)\b/,
];

export const kFind = [
  /\bwhere\b(?!\s+(?:they|it|things|everything|stuff|those|these|that|i)\s+(?:are|is|were|was|belongs?|used to be|left|put|had))/,
  /\b(?:can'?t|cant|cannot|can not|couldn'?t|could not|unable to)(?: seem to)? (?:find|locate|see)\b/,
  /\b(?:lost|misplaced|missing|disappeared|vanished)\b/,
  /\bwhat happened to\b/,
  /\b(?:find|locate|look for|looking for|search for|searching for|track down)\b/,
];

const kLongestRead = 2_000; // Characters. What is asked for stands at the beginning.

// Straight quotes and single spaces; letter case is kept.
export function normalise(text: string): string {
  const plain = text.replace(/[‘’ʼ]/g, "'").replace(/[“”]/g, '"');
  return plain.replace(/\s+/g, " ").trim().slice(0, kLongestRead);
}
